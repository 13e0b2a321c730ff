import { lookupMessage } from "../../i18n/lookupMessage.ts";
import type { EmojiSetContent } from "../../providers/contexts/EmojiPackContext.ts";
import type { EmojiInfo } from "../../services/events/emojis.ts";
import { isObject, listOf } from "../../services/settings/formats.ts";
import { randomString } from "../../services/util/randomString.ts";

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

/** What the editor of a set holds, or that of the emoji that belong to none. */
export interface EmojiForm {
  /** For a new set: saved again after a lost answer it makes no second one. */
  newSetId: string;
  setTitle: string;
  rows: EmojiRow[];
  /** What there was to change, by which others' changes are told from the user's. */
  startedFrom: EmojiSetContent;
}

export const createEmojiForm = (setTitle: string, emojis: EmojiInfo[]): EmojiForm => ({
  newSetId: randomString(16),
  setTitle,
  rows: createEmojiRows(emojis),
  startedFrom: { title: setTitle, emojis },
});

function readEmoji(kept: unknown): EmojiInfo | undefined {
  if (!isObject(kept) || typeof kept.shortcode !== "string" || typeof kept.url !== "string") return undefined;
  return { shortcode: kept.shortcode, url: kept.url };
}

function readSetContent(kept: unknown): EmojiSetContent | undefined {
  const emojis = isObject(kept) ? listOf(readEmoji)(kept.emojis) : undefined;
  return isObject(kept) && typeof kept.title === "string" && emojis
    ? { title: kept.title, emojis }
    : undefined;
}

/** A form as it was left. An upload that was under way has ended with its page. */
export function readEmojiForm(kept: unknown): EmojiForm | undefined {
  const emojis = isObject(kept) ? listOf(readEmoji)(kept.rows) : undefined;
  if (!isObject(kept) || !emojis) return undefined;
  const { newSetId, setTitle } = kept;
  const startedFrom = readSetContent(kept.startedFrom);
  if (typeof newSetId !== "string" || typeof setTitle !== "string" || !startedFrom) return undefined;
  return { newSetId, setTitle, rows: createEmojiRows(emojis), startedFrom };
}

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
