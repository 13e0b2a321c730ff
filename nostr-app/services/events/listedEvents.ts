import type { NostrEvent } from "nostr-tools/core";
import { getEventKey, isReplaceableKind } from "./coordinates.ts";
import { buildATag, buildETag } from "./tagBuilders.ts";

type ListedEvent = Pick<NostrEvent, "id" | "kind" | "pubkey" | "tags">;

/** The tag by which bookmark lists name an event. */
export function buildListTag(event: ListedEvent): string[] {
  return isReplaceableKind(event.kind) ? buildATag(event) : buildETag(event.id, event.pubkey);
}

/** Whether a tag of such a list names that event, with whatever relay it was found on. */
export function isListTagOf(event: ListedEvent): (tag: string[]) => boolean {
  const name = isReplaceableKind(event.kind) ? "a" : "e";
  const key = getEventKey(event);
  return (tag) => tag[0] === name && tag[1] === key;
}
