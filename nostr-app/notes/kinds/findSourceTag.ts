import type { NostrEvent } from "nostr-tools/core";

/** The tag that names where a passage stands: the one marked as such, else the last of the most exact kind. */
export function findSourceTag({ tags }: Pick<NostrEvent, "tags">): string[] | undefined {
  const marked = tags.find((tag) => tag[2] === "source");
  if (marked) return marked;
  for (const name of ["e", "a", "r"]) {
    const last = tags.findLast((tag) => tag[0] === name);
    if (last) return last;
  }
  return undefined;
}
