import { getPassagePattern } from "./passages.ts";

/** On average. Who puts words of two languages in turn has longer ones. */
const PASSAGE_LENGTH = 8;

/**
 * For places that cut a text after some lines: layout looks at all of it, and searches seconds for a font where letters that
 * the device can't draw stand among others without end. No title of three lines has room for 600 characters.
 */
export function shortenText(text: string, maxLength = 600): string {
  const start = text.slice(0, maxLength);
  const passages = [...start.matchAll(getPassagePattern(start))];
  const end = passages[Math.floor(maxLength / PASSAGE_LENGTH)]?.index ?? maxLength;
  if (text.length <= end) return text;
  // Half a sign would be left.
  return `${text.slice(0, end).replace(/[\uD800-\uDBFF]$/, "")}…`;
}
