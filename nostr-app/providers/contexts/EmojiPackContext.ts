import type { NostrEvent } from "nostr-tools/core";
import { createContext } from "react";
import type { EmojiInfo } from "../../services/events/emojis.ts";
import { useProvided } from "./useProvided.ts";

/** The user's own custom emoji, and what can be done with them. Each action tells of its failure itself. */
export interface EmojiPack {
  /** The coordinates of the sets in the user's list. */
  emojiPackCoordinateSet: Set<string>;
  addEmojiPack: (set: NostrEvent) => Promise<void>;
  removeEmojiPack: (set: NostrEvent) => Promise<void>;
  addStandaloneEmoji: (emoji: EmojiInfo) => Promise<void>;
  removeStandaloneEmoji: (emoji: EmojiInfo) => Promise<void>;
  editStandaloneEmoji: (emoji: EmojiInfo, newShortcode: string) => Promise<void>;
  /** Whether they were saved. */
  setStandaloneEmojis: (emojis: EmojiInfo[]) => Promise<boolean>;
  createEmojiSet: (title: string, emojis: EmojiInfo[]) => Promise<NostrEvent | undefined>;
  editEmojiSet: (set: NostrEvent, title: string, emojis: EmojiInfo[]) => Promise<NostrEvent | undefined>;
  refreshCustomEmojis: () => Promise<void>;
}

export const EmojiPackContext = createContext<EmojiPack | undefined>(undefined);

export const useEmojiPack = () =>
  useProvided(EmojiPackContext, "useEmojiPack must be used within a EmojiPackProvider");
