import type { NostrEvent } from "nostr-tools/core";
import { createContext } from "react";
import type { EmojiInfo } from "../../services/events/emojis.ts";
import { useProvided } from "./useProvided.ts";

/** What a set is called and holds. */
export interface EmojiSetContent {
  title: string;
  emojis: EmojiInfo[];
}

/** The user's own custom emoji, and what can be done with them. Each action tells of its failure itself. */
export interface EmojiPack {
  /** The coordinates of the sets in the user's list. */
  emojiPackCoordinateSet: Set<string>;
  addEmojiPack: (set: NostrEvent) => Promise<void>;
  removeEmojiPack: (set: NostrEvent) => Promise<void>;
  addStandaloneEmoji: (emoji: EmojiInfo) => Promise<void>;
  removeStandaloneEmoji: (emoji: EmojiInfo) => Promise<void>;
  editStandaloneEmoji: (emoji: EmojiInfo, newShortcode: string) => Promise<void>;
  /**
   * Whether they were saved. Emoji that have come to the list since it held `startedFrom` stay there, unless that is left
   * out.
   */
  setStandaloneEmojis: (emojis: EmojiInfo[], startedFrom?: EmojiInfo[]) => Promise<boolean>;
  /** `d` names the set: whoever tries again after a failure gives the same one, and gets no second set. */
  createEmojiSet: (title: string, emojis: EmojiInfo[], d?: string) => Promise<NostrEvent | undefined>;
  /** What other devices have changed since the set held `startedFrom` stays. */
  editEmojiSet: (
    set: NostrEvent,
    content: EmojiSetContent,
    startedFrom: EmojiSetContent,
  ) => Promise<NostrEvent | undefined>;
  refreshCustomEmojis: () => Promise<void>;
}

export const EmojiPackContext = createContext<EmojiPack | undefined>(undefined);

export const useEmojiPack = () =>
  useProvided(EmojiPackContext, "useEmojiPack must be used within a EmojiPackProvider");
