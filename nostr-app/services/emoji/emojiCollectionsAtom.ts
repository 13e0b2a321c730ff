import { atom } from "jotai";
import type { EmojiInfo } from "../events/emojis.ts";

/** An emoji set of the user's list. */
export interface EmojiPack {
  /** The set's coordinate. */
  id: string;
  title?: string | undefined;
  /** A public key. */
  author: string;
  emojis: EmojiInfo[];
}

export interface EmojiCollections {
  /** The emoji that the user's list holds itself. */
  standalone: EmojiInfo[];
  packs: EmojiPack[];
  /** Counts the publications; 0 before the first one. */
  version: number;
}

export const emojiCollectionsAtom = atom<EmojiCollections>({ standalone: [], packs: [], version: 0 });
