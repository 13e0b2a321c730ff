import type { NostrEvent } from "nostr-tools/core";
import { naddrEncode, neventEncode } from "nostr-tools/nip19";
import { isReplaceableKind, parseCoordinate } from "./coordinates.ts";
import { eventServices } from "./eventServices.ts";
import { getDTagValue } from "./tags.ts";
import { isValidPubkey } from "./userIds.ts";

/**
 * The code of the event that an `e` tag names. The author stands behind the marker, or in its place; a tag without one
 * gets the likely author.
 */
export function generateBech32IdFromETag(
  [, id = "", relay, ...rest]: string[],
  likelyAuthor?: string | null,
): string | undefined {
  if (!/^[0-9a-f]{64}$/i.test(id)) return undefined;
  const author = [...rest.slice(0, 2), likelyAuthor ?? ""].find(isValidPubkey);
  try {
    return neventEncode({ id, relays: relay ? [relay] : [], author });
  } catch {
    return undefined;
  }
}

/** The code of the replaceable event that an `a` tag names. */
export function generateBech32IdFromATag([, coordinate = "", relay]: string[]): string | undefined {
  const address = parseCoordinate(coordinate);
  if (Number.isNaN(address.kind) || !isValidPubkey(address.pubkey)) return undefined;
  try {
    return naddrEncode({ ...address, relays: relay ? [relay] : [] });
  } catch {
    return undefined;
  }
}

/** What fits into one field of a code. */
const MAX_FIELD_BYTES = 255;

function fitsIntoCode(text: string): boolean {
  return new TextEncoder().encode(text).length <= MAX_FIELD_BYTES;
}

/** The code that links carry, with up to two relays that have the event. */
export function getNoteBech32Id(event: NostrEvent): string {
  const { id, kind, pubkey } = event;
  const relays = eventServices.getEventHints(id).filter(fitsIntoCode).slice(0, 2);
  const identifier = getDTagValue(event);
  // An identifier may be too long for a code of its own; the event at hand can still be named.
  return isReplaceableKind(kind) && fitsIntoCode(identifier)
    ? naddrEncode({ kind, pubkey, identifier, relays })
    : neventEncode({ id, author: pubkey, kind, relays });
}
