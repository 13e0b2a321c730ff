import { findLinks } from "./findLinks.ts";

/** Each alone says that a text is Markdown. */
const SURE_SIGNS = [/```/, /\|\s*:?-+:?\s*\|/];

/** Any two of these say so together, links beside them. */
const SIGNS_BEFORE_LINKS = [/^#{1,6}\s+\S/gm, /\*\*[^*\n]+\*\*/g, /__[^_\n]+__/g];
const SIGNS_AFTER_LINKS = [/^>\s+\S/gm, /^---$/gm, /~~[^~\n]+~~/g];

const hasImage = (text: string) =>
  text.split("]").some((part, index, parts) => part.includes("![") && parts[index + 1]?.startsWith("("));

/** Whether a note was written for a client that draws Markdown. */
export function isMarkdownContent(content: string): boolean {
  const text = content.replace(/https?:\/\/[^\s)>\]]*/g, "URL").replace(/nostr:[a-z0-9]+/g, "NOSTR");
  if (SURE_SIGNS.some((sign) => sign.test(text)) || hasImage(text)) return true;
  let count = 0;
  const finds = function* () {
    for (const sign of SIGNS_BEFORE_LINKS) yield* text.matchAll(sign);
    yield* findLinks(text, "[", 1);
    for (const sign of SIGNS_AFTER_LINKS) yield* text.matchAll(sign);
  };
  for (const _ of finds()) if (++count === 2) return true;
  return false;
}
