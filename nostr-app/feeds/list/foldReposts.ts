import type { NostrEvent } from "nostr-tools/core";
import { isRepostEvent } from "../../services/events/references.ts";
import { getFirstTagValue } from "../../services/events/tags.ts";

export interface FeedItem {
  event: NostrEvent;
  /** Everybody who has passed the note on within this list, the newest first. */
  reposters: string[];
}

/** A note that several people have reposted stands in the list once, where it came up last. */
export function foldReposts(events: readonly NostrEvent[]): FeedItem[] {
  const items = new Map<string, FeedItem>();
  for (const event of events) {
    const isRepost = isRepostEvent(event);
    const noteId = (isRepost && getFirstTagValue(event, "e")) || event.id;
    const item = items.get(noteId) ?? { event, reposters: [] };
    if (isRepost && !item.reposters.includes(event.pubkey)) item.reposters.push(event.pubkey);
    items.set(noteId, item);
  }
  return [...items.values()];
}
