import type { NostrEvent } from "nostr-tools/core";
import { getFirstTagValue } from "./tags.ts";

/** Stars above 0 and up to 5, or 0 when the review gives none. */
export function getRelayReviewRating(event: Pick<NostrEvent, "tags">): number {
  const stars = Number.parseFloat(getFirstTagValue(event, "rating") ?? "") * 5;
  return stars > 0 && stars <= 5 ? stars : 0;
}
