import { toComparable } from "../../core/util/typedText.ts";

export const TOTAL_TAGS_LIMIT = 5;

/** Tags come joined by blanks or plus signs. */
export const readHashtags = (text: string): string[] =>
  text
    .trim()
    .split(/[\s+]+/)
    .filter((tag) => /[^.]/.test(tag))
    .sort();

export const isSameTag = (a: string, b: string) => toComparable(a) === toComparable(b);

/** The page of one or several hashtags on a server. Signs that mean something in a route are encoded. */
export function hashtagsRoute(tags: readonly string[], instance: string, onlyMedia: boolean): string {
  const path = tags.map((tag) => tag.replace(/[%/?#]/g, encodeURIComponent)).join("+");
  return `/${instance}/t/${path}${onlyMedia ? "?media=1" : ""}`;
}
