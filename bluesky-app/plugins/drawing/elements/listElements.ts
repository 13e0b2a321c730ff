/** What the lists of posts and of profiles that plugins place have in common. */

const LIST_TAGS = "plugin-posts-feed, plugin-profiles-list";
const MAX_NESTING = 2;

export const parseListAttribute = (value: string | null): string[] =>
  (value ?? "")
    .split(",")
    .map((entry) => entry.trim())
    .filter(Boolean);

/**
 * Plugins draw inside the posts of such a list as well. One that shows linked posts would never come to an end with two
 * posts that link to each other.
 */
export function isNestedTooDeep(element: Element): boolean {
  let count = 0;
  let outer = element.parentElement?.closest(LIST_TAGS);
  while (outer) {
    count++;
    outer = outer.parentElement?.closest(LIST_TAGS);
  }
  return count >= MAX_NESTING;
}
