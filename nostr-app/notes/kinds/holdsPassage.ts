import type { NostrEvent } from "nostr-tools/core";
import { getTagValues } from "../../services/events/tags.ts";

/** Where a link of a formatted text leads, which nobody sees who marks the text. */
const LINK_TARGET = /\]\([^)]*\)/g;
/** So many that don't follow each other are looked for, each in the whole text: a stranger's endless list would stop the page. */
const MAX_LINES = 100;
const NO_LETTER = /[^\p{L}\p{N}]/gu;

/** After the last bracket no target ends: each one that only begins there would be looked for to the end of the text. */
function dropLinkTargets(text: string): string {
  const end = text.lastIndexOf(")") + 1;
  return text.slice(0, end).replace(LINK_TARGET, "") + text.slice(end);
}

const getLetters = (text: string) =>
  dropLinkTargets(text.normalize("NFKC")).toLowerCase().replace(NO_LETTER, "");

/** As `includes`, whose time grows with the length of both when a stranger writes one letter again and again. */
function holdsText(text: string, part: string): boolean {
  /** How much of the beginning stands again at the end, for each beginning of the part. */
  const repeats = new Uint32Array(part.length + 1);
  const extend = (length: number, letter: number) => {
    let known = length;
    while (known > 0 && part.charCodeAt(known) !== letter) known = repeats[known] ?? 0;
    return part.charCodeAt(known) === letter ? known + 1 : known;
  };
  for (let index = 1; index < part.length; index++)
    repeats[index + 1] = extend(repeats[index] ?? 0, part.charCodeAt(index));
  let found = 0;
  for (let index = 0; index < text.length && found < part.length; index++)
    found = extend(found, text.charCodeAt(index));
  return found === part.length;
}

/** Whether an event says what somebody has marked in it, whatever its formatting and the breaks of its lines. */
export function holdsPassage(event: Pick<NostrEvent, "content" | "tags">, passage: string): boolean {
  const texts = [event.content, ...["title", "summary", "alt"].flatMap((name) => getTagValues(event, name))];
  const letters = texts.map(getLetters);
  const isThere = (part: string) => letters.some((text) => holdsText(text, part));
  if (isThere(getLetters(passage))) return true;
  const lines = new Set(passage.split("\n").map(getLetters));
  return lines.size <= MAX_LINES && [...lines].every(isThere);
}
