import type { NostrEvent } from "nostr-tools/core";
import { MAX_PINNED_NOTES } from "../constants/limits.ts";
import { getTagValues } from "./tags.ts";

/** The notes that a pin list shows, the one pinned last first. */
export function getPinnedEventIds(event: Pick<NostrEvent, "tags"> | null | undefined): Set<string> {
  const ids = event ? getTagValues(event, "e").reverse() : [];
  return new Set([...new Set(ids)].slice(0, MAX_PINNED_NOTES));
}
