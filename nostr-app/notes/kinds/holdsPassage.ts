import type { NostrEvent } from "nostr-tools/core";
import { getTagValues } from "../../services/events/tags.ts";

/** Where a link of a formatted text leads, which nobody sees who marks the text. */
const LINK_TARGET = /\]\([^)]*\)/g;
/** Nobody marks more. Each is looked for in the whole text, so that a stranger's endless list would stop the page. */
const MAX_LINES = 300;
const NO_LETTER = /[^\p{L}\p{N}]/gu;

/** After the last bracket no target ends: each one that only begins there would be looked for to the end of the text. */
function dropLinkTargets(text: string): string {
  const end = text.lastIndexOf(")") + 1;
  return text.slice(0, end).replace(LINK_TARGET, "") + text.slice(end);
}

const getLetters = (text: string) =>
  dropLinkTargets(text.normalize("NFKC")).toLowerCase().replace(NO_LETTER, "");

/** Whether an event says what somebody has marked in it, whatever its formatting and the breaks of its lines. */
export function holdsPassage(event: Pick<NostrEvent, "content" | "tags">, passage: string): boolean {
  const texts = [event.content, ...["title", "summary", "alt"].flatMap((name) => getTagValues(event, name))];
  const letters = texts.map(getLetters);
  const lines = new Set(passage.split("\n").map(getLetters));
  return lines.size <= MAX_LINES && [...lines].every((line) => letters.some((text) => text.includes(line)));
}
