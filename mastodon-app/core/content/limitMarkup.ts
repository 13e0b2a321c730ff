import { escapeHTML } from "./escapeHTML.ts";
import { htmlToText } from "./htmlToText.ts";

/** Some 5000 elements: more than a long article has */
const MOST_TAGS = 10_000;

/** How often a sign stands in a text, as far as it matters */
export const countSigns = (text: string, sign: string, most: number): number =>
  text.split(sign, most + 2).length - 1;

/** Of server HTML with more parts than anybody writes only words and lines are left: the page would stand still over them. */
export function limitMarkup(html: string): string {
  if (countSigns(html, "<", MOST_TAGS) <= MOST_TAGS) return html;
  return `<p>${escapeHTML(htmlToText(html, { truncateLinks: false }))}</p>`;
}
