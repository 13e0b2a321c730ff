import type { NostrEvent } from "nostr-tools/core";
import { Relaysets } from "nostr-tools/kinds";
import { getDTagValue } from "../../services/events/tags.ts";
import { dedupeRelayUrls, getDefaultRelayUrls } from "../../services/relays/relayUrls.ts";
import { clientService, indexedDbService } from "../../services/singletons.ts";
import { untilOnline } from "../../services/util/untilOnline.ts";

const MAX_RELAYS = 5;
const RETRY_AFTER_MS = 30_000;

export interface RelaySetRequest {
  pubkey: string;
  ids: string[];
  writeRelayUrls: string[];
  /** Called with each set that is found, and again with a newer version of it. */
  onfound: (event: NostrEvent) => void;
  signal: AbortSignal;
}

/** Finds relay sets: on this device at once, then on relays, as soon as one answers. */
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
  await Promise.all(
    ids.map(async (id) => found(await indexedDbService.getReplaceableEvent(pubkey, Relaysets, id))),
  );
  const urls = dedupeRelayUrls(MAX_RELAYS, writeRelayUrls, getDefaultRelayUrls());
  let hasAnswer = false;
  while (!hasAnswer && !signal.aborted) {
    await clientService.query(
      urls,
      { authors: [pubkey], kinds: [Relaysets], "#d": ids },
      {
        onanswer: () => {
          hasAnswer = true;
        },
        onevent: async (event) => {
          if (getDTagValue(event)) found(await indexedDbService.putReplaceableEvent(event));
        },
      },
    );
    if (!hasAnswer) await untilOnline(RETRY_AFTER_MS, signal);
  }
}
