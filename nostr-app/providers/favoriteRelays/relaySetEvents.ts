import type { NostrEvent } from "nostr-tools/core";
import { Relaysets } from "nostr-tools/kinds";
import { getDTagValue } from "../../services/events/tags.ts";
import { dedupeRelayUrls, getDefaultRelayUrls } from "../../services/relays/relayUrls.ts";
import { clientService, indexedDbService } from "../../services/singletons.ts";
import { untilOnline } from "../../services/util/untilOnline.ts";

const MAX_RELAYS = 5;
const RETRY_AFTER_MS = 30_000;
const MAX_WAIT_MS = 10 * 60_000;

export interface RelaySetRequest {
  pubkey: string;
  ids: string[];
  writeRelayUrls: string[];
  /** Called with each set that is found, and again with a newer version of it. */
  onfound: (event: NostrEvent) => void;
  signal: AbortSignal;
}

/** Finds relay sets: on this device at once, then on relays, until all are found. */
export async function loadRelaySetEvents({
  pubkey,
  ids,
  writeRelayUrls,
  onfound,
  signal,
}: RelaySetRequest): Promise<void> {
  const found = (event: NostrEvent | null | undefined) => {
    if (event && !signal.aborted) onfound(event);
  };
  const missingIds = new Set(ids);
  await Promise.all(
    ids.map(async (id) => {
      const stored = await indexedDbService.getReplaceableEvent(pubkey, Relaysets, id);
      if (stored) missingIds.delete(id);
      found(stored);
    }),
  );
  const urls = dedupeRelayUrls(MAX_RELAYS, writeRelayUrls, getDefaultRelayUrls());
  const unanswered = new Set(urls);
  // One relay that has answered may lack a set that a silent one has.
  for (let waitMs = RETRY_AFTER_MS; !signal.aborted; waitMs = Math.min(waitMs * 2, MAX_WAIT_MS)) {
    await clientService.query(
      [...unanswered],
      { authors: [pubkey], kinds: [Relaysets], "#d": ids },
      {
        onanswer: (url) => unanswered.delete(url),
        onevent: async (event) => {
          const id = getDTagValue(event);
          if (!id) return;
          missingIds.delete(id);
          found(await indexedDbService.putReplaceableEvent(event));
        },
      },
    );
    const hasAnswer = unanswered.size < urls.length;
    if (unanswered.size === 0 || (hasAnswer && missingIds.size === 0)) return;
    await untilOnline(waitMs, signal);
  }
}
