import type { NostrEvent } from "nostr-tools/core";
import { isTooFarAhead, sortEventsNewestFirst } from "../../../services/events/eventOrder.ts";
import { getRelayReviewRating } from "../../../services/events/relayReview.ts";

export interface RelayReviews {
  /** Of the reader. */
  own: NostrEvent | undefined;
  /** Newest first. */
  others: NostrEvent[];
}

interface ReviewRules {
  pubkey: string | null;
  mutePubkeySet: Set<string>;
  isSpammer: (pubkey: string) => Promise<boolean>;
}

/** The newest review of each author that gives stars, without those whom the reader doesn't want to hear. */
export async function pickReviews(
  events: NostrEvent[],
  { pubkey, mutePubkeySet, isSpammer }: ReviewRules,
): Promise<RelayReviews> {
  const byAuthor = new Map<string, NostrEvent>();
  for (const event of sortEventsNewestFirst([...events])) {
    if (mutePubkeySet.has(event.pubkey) || byAuthor.has(event.pubkey)) continue;
    // A date far ahead would keep it the first one for ever.
    if (getRelayReviewRating(event) > 0 && !isTooFarAhead(event)) byAuthor.set(event.pubkey, event);
  }
  const own = pubkey ? byAuthor.get(pubkey) : undefined;
  const others = [...byAuthor.values()].filter((event) => event !== own);
  const areSpam = await Promise.all(others.map((event) => isSpammer(event.pubkey)));
  return { own, others: others.filter((_, index) => !areSpam[index]) };
}

/** The mean of all stars, with one decimal place; 0 when there are none. */
export function getMeanRating(reviews: NostrEvent[]): number {
  const sum = reviews.reduce((stars, review) => stars + getRelayReviewRating(review), 0);
  return reviews.length > 0 ? Math.round((sum / reviews.length) * 10) / 10 : 0;
}
