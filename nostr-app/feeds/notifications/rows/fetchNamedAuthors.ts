import type { NostrEvent } from "nostr-tools/core";
import { generateBech32IdFromATag, generateBech32IdFromETag } from "../../../services/events/bech32Ids.ts";
import { getQuotedEventIds } from "../../../services/events/embeddedReferences.ts";

const MAX_NAMED = 5;

/** The codes of what an event quotes or is made from. */
function getNamedCodes(event: NostrEvent, likelyAuthor: string | null): string[] {
  const tags = event.tags.filter(([name = ""]) => ["q", "e", "a"].includes(name));
  const codes = tags.flatMap(
    (tag) =>
      (tag[1]?.includes(":") ? generateBech32IdFromATag(tag) : generateBech32IdFromETag(tag, likelyAuthor)) ??
      [],
  );
  return [...new Set([...codes, ...getQuotedEventIds(event)])].slice(0, MAX_NAMED);
}

/** Who wrote what a quote or a highlight is made from. */
export async function fetchNamedAuthors(
  event: NostrEvent,
  likelyAuthor: string | null,
  fetchEvent: (id: string) => Promise<NostrEvent | undefined>,
): Promise<string[]> {
  const named = await Promise.all(
    getNamedCodes(event, likelyAuthor).map((code) => fetchEvent(code).catch(() => undefined)),
  );
  return named.flatMap((note) => note?.pubkey ?? []);
}
