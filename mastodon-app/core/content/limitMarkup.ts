import { escapeHTML } from "./escapeHTML.ts";
import { htmlToText } from "./htmlToText.ts";

/** Some 5000 elements: more than a long article has */
const MOST_TAGS = 10_000;

/** How often a sign stands in a text, as far as it matters */
export const countSigns = (text: string, sign: string, most: number): number =>
  text.split(sign, most + 2).length - 1;

/** More than a long poem or the code of a program has */
const MOST_LINES = 20_000;

/** Of server HTML with more parts than anybody writes only words are left, and lines: the page would stand still over them. */
export function limitMarkup(html: string): string {
  const hasMany = countSigns(html, "<", MOST_TAGS) > MOST_TAGS;
  const limited = hasMany ? `<p>${escapeHTML(htmlToText(html, { truncateLinks: false }))}</p>` : html;
  return countSigns(limited, "\n", MOST_LINES) > MOST_LINES ? limited.replaceAll("\n", " ") : limited;
}
