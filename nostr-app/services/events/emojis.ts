import type { NostrEvent } from "nostr-tools/core";
import { getTagValues } from "./tags.ts";

/** A custom emoji. */
export interface EmojiInfo {
  shortcode: string;
  url: string;
  /** The coordinate of the set that it comes from. */
  setAddress?: string;
}

export const RECENT_EMOJIS_STORAGE_KEY = "recent-emojis";
export const EMOJI_SKIN_TONE_STORAGE_KEY = "emoji-skin-tone";
export const MAX_RECENT_EMOJIS = 30;

/** One key for the same emoji, whether it is a character or a picture. */
export function getEmojiKey(emoji: string | EmojiInfo): string {
  return typeof emoji === "string" ? `n:${emoji}` : `c:${emoji.shortcode}|${emoji.url}`;
}

export function getEmojiInfosFromEmojiTags(tags: string[][] = []): EmojiInfo[] {
  return tags.flatMap(([name, shortcode, url, setAddress]) =>
    name === "emoji" && shortcode !== undefined && url !== undefined
      ? [{ shortcode, url, ...(setAddress && { setAddress }) }]
      : [],
  );
}

/**
 * The shortcode of an emoji in one text, whose emoji `named` holds by theirs. Readers know only certain letters there, and
 * take the first picture of a name.
 */
export function nameEmoji(named: Map<string, EmojiInfo>, emoji: EmojiInfo): string {
  const name = emoji.shortcode.replace(/[^\w-]/gu, "_");
  let shortcode = name;
  for (let count = 2; (named.get(shortcode) ?? emoji).url !== emoji.url; count++)
    shortcode = `${name}_${count}`;
  named.set(shortcode, { ...emoji, shortcode });
  return shortcode;
}

export function isSameEmojiTag([name, shortcode, url]: string[], emoji: EmojiInfo): boolean {
  return name === "emoji" && shortcode === emoji.shortcode && url === emoji.url;
}

/** Shortcode and picture alone, as lists and sets hold them. */
function getListedEmojis({ tags }: Pick<NostrEvent, "tags">): EmojiInfo[] {
  return getEmojiInfosFromEmojiTags(tags).map(({ shortcode, url }) => ({ shortcode, url }));
}

export function parseEmojiSet(event: Pick<NostrEvent, "tags">): { title?: string; emojis: EmojiInfo[] } {
  return { title: getTagValues(event, "title").at(-1), emojis: getListedEmojis(event) };
}

export function parseUserEmojiList(event: Pick<NostrEvent, "tags">): {
  emojis: EmojiInfo[];
  /** Coordinates of emoji sets. */
  emojiSetPointers: string[];
} {
  return { emojis: getListedEmojis(event), emojiSetPointers: getTagValues(event, "a") };
}
