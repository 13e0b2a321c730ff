import { lookupMessage } from "../../i18n/lookupMessage.ts";
import type { EmojiInfo } from "../../services/events/emojis.ts";

/** One custom emoji as somebody types it. */
export interface EmojiRow {
  /** For the life of the editor. */
  id: number;
  shortcode: string;
  url: string;
  uploading?: boolean;
}

let lastId = 0;

export function createEmojiRow({ shortcode, url }: EmojiInfo = { shortcode: "", url: "" }): EmojiRow {
  lastId += 1;
  return { id: lastId, shortcode, url };
}

/** There is always a row to type in. */
export const createEmojiRows = (emojis: EmojiInfo[]): EmojiRow[] =>
  emojis.length > 0 ? emojis.map(createEmojiRow) : [createEmojiRow()];

export const normalizeShortcode = (text: string): string =>
  text
    .trim()
    .replace(/^:+|:+$/g, "")
    .trim();

/** Each check gives a message key for what is wrong, if anything. */
export function validateShortcode(shortcode: string): string | undefined {
  if (!shortcode) return "Shortcode is required";
  const isValid = /^[\w-]+$/.test(shortcode);
  return isValid ? undefined : "Shortcode can only contain letters, numbers, hyphens and underscores";
}

export function validateEmojiImageUrl(url: string): string | undefined {
  if (!url) return "Image URL is required";
  return /^https?:\/\/\S+$/.test(url) ? undefined : "Invalid image URL";
}

/** The emoji of all rows that aren't empty, or the first fault in words. */
export function readEmojiRows(rows: EmojiRow[]): { emojis: EmojiInfo[]; error?: string } {
  const emojis = rows
    .map(({ shortcode, url }) => ({ shortcode: normalizeShortcode(shortcode), url: url.trim() }))
    .filter(({ shortcode, url }) => shortcode || url);
  const known = new Set<string>();
  for (const { shortcode, url } of emojis) {
    const fault = validateShortcode(shortcode) ?? validateEmojiImageUrl(url);
    if (fault) return { emojis, error: lookupMessage(fault) };
    if (known.has(shortcode)) {
      return { emojis, error: lookupMessage("Duplicate shortcode: {{shortcode}}", { shortcode }) };
    }
    known.add(shortcode);
  }
  return { emojis };
}
