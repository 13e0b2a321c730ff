import type { WrittenMessage } from "../../locales/catalogs.ts";
import { catalogRuntime } from "./catalogRuntime.ts";
import { noteLanguageReader } from "./languageReaders.ts";
import { RIGHT_TO_LEFT_LOCALES } from "./locales.ts";

/** Stands for a value until the message around it has been read. No text of a catalog has these characters. */
const MARK = /\uE000(\d+)\uE001/;

export interface FilledMessage<Value> {
  /** The text with marks in place of values. */
  filled: string;
  /** Cuts a piece of it into texts and the values between them. */
  fill(piece: string): (string | Value)[];
}

/**
 * Writes a message in the active language. Whatever could be misread as a tag or an escape sequence of the message (a
 * name, a search text) is put in only afterwards.
 */
export function fillMessage<Value>(
  { id, message }: WrittenMessage,
  values: Readonly<Record<string, Value>> | readonly Value[] = {},
): FilledMessage<Value> {
  noteLanguageReader();
  // Something may speak before the language is chosen, such as a failure during the start.
  if (!catalogRuntime.locale) catalogRuntime.activate("en");
  const later: Value[] = [];
  const marked = Object.entries(values).map(([name, value]) => [
    name,
    value == null || isPlain(value) ? value : `\uE000${later.push(value) - 1}\uE001`,
  ]);
  return {
    filled: catalogRuntime._(id, Object.fromEntries(marked), { message }),
    fill(piece) {
      const isLeftward = RIGHT_TO_LEFT_LOCALES.includes(catalogRuntime.locale);
      const parts = piece.split(MARK).flatMap((part, position) => {
        if (position % 2 === 0) return part || [];
        const value = later[Number(part)];
        if (value === undefined) return [];
        return isLeftward && typeof value === "string" ? isolate(value) : value;
      });
      return isLeftward ? isolateSigned(parts) : parts;
    },
  };
}

/** Lets a text run in its own direction among others: "Greta H." keeps its full stop behind it. */
const isolate = (text: string) => `\u2068${text}\u2069`;

/** Handles and hashtags, whose sign would go to their other end among words that run from right to left */
const SIGNED =
  /[@#](?:\u2068[^\u2069]*\u2069|[\p{L}\p{N}_](?:[\p{L}\p{M}\p{N}_.:@\u200C-]*[\p{L}\p{M}\p{N}_])?)+/gu;

function isolateSigned<Value>(parts: readonly (string | Value)[]): (string | Value)[] {
  const joined: (string | Value)[] = [];
  for (const part of parts) {
    const last = joined.at(-1);
    if (typeof part === "string" && typeof last === "string") joined[joined.length - 1] = last + part;
    else joined.push(part);
  }
  return joined.map((part) =>
    typeof part === "string"
      ? part.replace(SIGNED, (word) => isolate(word.replace(/[\u2068\u2069]/g, "")))
      : part,
  );
}

/** Numbers and single words choose the cases of plurals and selects, so the message must see them. */
function isPlain(value: unknown): boolean {
  return typeof value === "number" || (typeof value === "string" && /^\w*$/.test(value));
}
