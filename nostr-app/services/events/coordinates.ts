import type { NostrEvent } from "nostr-tools/core";
import { isAddressableKind, isReplaceableKind as isReplaceableByAuthor } from "nostr-tools/kinds";
import { getDTagValue } from "./tags.ts";

/** Kinds of which each author has one newest event, for all or for each `d` value. */
export function isReplaceableKind(kind: number): boolean {
  return isReplaceableByAuthor(kind) || isAddressableKind(kind);
}

/** The name of a replaceable event, whatever its newest version is. */
export function makeCoordinate(kind: number, pubkey: string, d = ""): string {
  return `${kind}:${pubkey}:${d}`;
}

export function parseCoordinate(coordinate: string): { kind: number; pubkey: string; identifier: string } {
  const [kind = "", pubkey = "", ...rest] = coordinate.split(":");
  // A `d` value may contain colons itself.
  return { kind: /^\d+$/.test(kind) ? Number(kind) : Number.NaN, pubkey, identifier: rest.join(":") };
}

export function getReplaceableCoordinateFromEvent(
  event: Pick<NostrEvent, "kind" | "pubkey" | "tags">,
): string {
  return makeCoordinate(event.kind, event.pubkey, getDTagValue(event));
}

/** The key under which lists and caches hold one entry for all versions of an event. */
export function getEventKey(event: Pick<NostrEvent, "id" | "kind" | "pubkey" | "tags">): string {
  return isReplaceableKind(event.kind) ? getReplaceableCoordinateFromEvent(event) : event.id;
}
