import { escapeHTML } from "../../core/content/escapeHTML.ts";
import { states } from "../../core/state/states.ts";
import { createURLPattern, splitGraphemes } from "../form/countText.ts";

/** In the order in which they claim the text; the first group of each is what stands before it. */
const MARKS: [name: string, pattern: RegExp][] = [
  ["url", createURLPattern()],
  ["mention", /(^|[^=/\w])([@＠][a-z0-9_]+(?:[\p{L}\p{N}_.-]*[\p{L}\p{N}_])?(?:@[\p{L}\w.-]*[\p{L}\w])?)/giu],
  // Indian, Thai and Persian words hold vowel signs and joiners, Japanese ones middle dots.
  [
    "hashtag",
    /(^|[^=/\w])([#＃][\p{L}\p{M}\p{N}_]+(?:[.\u00B7\u30FB\u200C]+[\p{L}\p{M}\p{N}_]+)*)(?![/\w])/gu,
  ],
  ["emoji-shortcode", /(^|[^=/\w])(:[a-z0-9_]{2,}:)(?![a-z0-9_:])/gi],
];

interface Mark {
  name: string;
  start: number;
  end: number;
}

function findMarks(text: string): Mark[] {
  const marks: Mark[] = [];
  for (const [name, pattern] of MARKS) {
    for (const { index, 0: match, 1: before = "" } of text.matchAll(pattern)) {
      const [start, end] = [index + before.length, index + match.length];
      if (marks.every((mark) => end <= mark.start || start >= mark.end)) marks.push({ name, start, end });
    }
  }
  return marks.sort((a, b) => a.start - b.start);
}

const mark = (name: string, text: string) =>
  `<mark class="compose-highlight-${name}">${escapeHTML(text)}</mark>`;

export interface HighlightOptions {
  maxCharacters?: number;
}

/** The text as markup, with what the server will make links of marked, or else what is too much. */
export function highlightText(text: string, { maxCharacters = Infinity }: HighlightOptions = {}): string {
  if ((states.composerCharacterCount ?? 0) > maxCharacters) {
    const cut = splitGraphemes(text).find(({ index }) => index >= maxCharacters)?.index ?? text.length;
    const excess = text.slice(cut);
    return escapeHTML(text.slice(0, cut)) + (excess && mark("exceeded", excess));
  }
  let markup = "";
  let done = 0;
  for (const { name, start, end } of findMarks(text)) {
    markup += escapeHTML(text.slice(done, start)) + mark(name, text.slice(start, end));
    done = end;
  }
  return markup + escapeHTML(text.slice(done));
}
