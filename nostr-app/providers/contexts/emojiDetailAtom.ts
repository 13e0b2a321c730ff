import { atom } from "jotai";
import type { EmojiInfo } from "../../services/events/emojis.ts";

/** The custom emoji whose details are shown; any component may set it. */
export const emojiDetailAtom = atom<EmojiInfo | null>(null);
