import type { NostrEvent } from "nostr-tools/core";
import { getTagValues } from "../../services/events/tags.ts";

/** Where a link of a formatted text leads, which nobody sees who marks the text. */
const LINK_TARGET = /\]\([^)]*\)/g;
const NO_LETTER = /[^\p{L}\p{N}]/gu;

const getLetters = (text: string) =>
  text.normalize("NFKC").replace(LINK_TARGET, "").toLowerCase().replace(NO_LETTER, "");

/** Whether an event says what somebody has marked in it, whatever its formatting and the breaks of its lines. */
export function holdsPassage(event: Pick<NostrEvent, "content" | "tags">, passage: string): boolean {
  const texts = [event.content, ...["title", "summary", "alt"].flatMap((name) => getTagValues(event, name))];
  const letters = texts.map(getLetters);
  return passage
    .split("\n")
    .map(getLetters)
    .every((line) => letters.some((text) => text.includes(line)));
}
