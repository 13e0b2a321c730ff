import type { NostrEvent } from "nostr-tools/core";
import { MAX_PINNED_NOTES } from "../../services/constants/limits.ts";
import { generateBech32IdFromETag } from "../../services/events/bech32Ids.ts";
import { tagNameEquals } from "../../services/events/tags.ts";

/** The codes of the notes that somebody has pinned, the last one first. Notes of others don't count. */
export function getPinnedNoteCodes(pinList: Pick<NostrEvent, "tags"> | null, pubkey: string): string[] {
  const tags = pinList?.tags.filter(tagNameEquals("e")).reverse().slice(0, MAX_PINNED_NOTES) ?? [];
  const codes = new Map<string, string>();
  for (const [, id = "", relay = "", author] of tags) {
    const code = generateBech32IdFromETag(["e", id, relay, pubkey]);
    if (code && !codes.has(id) && (!author || author === pubkey)) codes.set(id, code);
  }
  return [...codes.values()];
}
