import { parseInert } from "../util/parseInert.ts";

/** The names of the hashtags that a post links to, in their order. */
export function extractHashtags(html: string | null | undefined): string[] {
  if (!html?.includes("#")) return [];
  const links = parseInert(html).querySelectorAll("a.hashtag");
  return [...links].map(({ textContent }) => textContent.trim().replace(/^[^#]*#+/, ""));
}
