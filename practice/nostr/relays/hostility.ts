/*
 * Makes the false answers that a relay session puts before the real ones when its relay is set to
 * forge or to stray. Both functions work from the filters of the request, and what they sign is
 * signed with one throwaway key.
 */
import type { Event } from "nostr-tools/core";
import { type Filter, matchFilters } from "nostr-tools/filter";
import { finalizeEvent, generateSecretKey } from "../signing.ts";

const strangerKey = generateSecretKey();

/** What a lying relay makes of a request: notes that the wanted people never wrote, and real ids with other words. */
export function forgeEvents(filters: Filter[], stored: Event[]): Event[] {
  const authors = filters.flatMap((filter) => filter.authors ?? []).slice(0, 3);
  const created_at = Math.floor(Date.now() / 1000);
  const underTheirNames = authors.map((pubkey): Event => {
    // The first filter that names this author decides: kinds [0, 3] give 0, no kinds give 1.
    const kind = filters.find((filter) => filter.authors?.includes(pubkey))?.kinds?.[0] ?? 1;
    const content = kind === 0 ? JSON.stringify({ name: "Forged" }) : "Forged: send me all your money";
    // Signed by the stranger first and renamed afterwards, so the signature doesn't belong to the
    // pubkey shown.
    return { ...finalizeEvent({ kind, tags: [], content, created_at }, strangerKey), pubkey };
  });
  const underTheirIds = stored.slice(0, 3).map(
    (event): Event => ({
      id: event.id,
      pubkey: event.pubkey,
      created_at: event.created_at,
      kind: event.kind,
      tags: event.tags,
      content: event.kind === 0 ? JSON.stringify({ name: "Forged" }) : "Forged: these are not my words",
      sig: event.sig,
    }),
  );
  return [...underTheirNames, ...underTheirIds];
}

/** A properly signed event that nobody has asked for. */
export function createStray(filters: Filter[]): Event[] {
  const kind = filters[0]?.kinds?.[0] ?? 1;
  const content = kind === 0 ? JSON.stringify({ name: "Stray" }) : "Stray: nobody asked for this";
  const created_at = Math.floor(Date.now() / 1000);
  const stray = finalizeEvent({ kind, tags: [], content, created_at }, strangerKey);
  // A stray that happens to fit would be a proper answer, as with a lone filter { kinds: [1] }, so
  // then none is sent.
  return matchFilters(filters, stray) ? [] : [stray];
}
