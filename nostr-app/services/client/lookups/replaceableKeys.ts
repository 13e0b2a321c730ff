import type { NostrEvent } from "nostr-tools/core";
import { isReplaceableKind as isReplaceableByAuthor } from "nostr-tools/kinds";
import { makeCoordinate } from "../../events/coordinates.ts";
import { getDTagValue } from "../../events/tags.ts";

/** Names the newest event of an author and kind, and of an identifier where the kind has such. */
export interface ReplaceableKey {
  pubkey: string;
  kind: number;
  d?: string | undefined;
}

export function getReplaceableKey(event: NostrEvent): ReplaceableKey {
  return { pubkey: event.pubkey, kind: event.kind, d: getDTagValue(event) };
}

/** Some events carry an identifier although their kind has none; it says nothing. */
export function toCoordinate({ kind, pubkey, d }: ReplaceableKey): string {
  return makeCoordinate(kind, pubkey, isReplaceableByAuthor(kind) ? "" : d);
}
