import type { NostrEvent } from "nostr-tools/core";
import type { OwnListUpdates } from "../../providers/contexts/NostrContext.ts";
import type { ClientService } from "../../services/client/clientService.ts";
import { type Signer, signEventWith } from "../../services/client/signer.ts";
import type { DraftEvent } from "../../services/events/draftEvent.ts";
import {
  createFollowListDraftEvent,
  createMuteListDraftEvent,
  createRelayListDraftEvent,
} from "../../services/events/listDrafts.ts";
import { getDefaultRelayUrls } from "../../services/relays/relayUrls.ts";
import { untilOnline } from "../../services/util/untilOnline.ts";

const RETRY_AFTER_MS = 30_000;
const MAX_TRIES = 20;
const LONGEST_PAUSE_MS = 3_600_000;

export interface FirstListsDeps {
  client: Pick<ClientService, "publishEvent" | "pubkey">;
  updates: Pick<OwnListUpdates, "updateFollowListEvent" | "updateMuteListEvent" | "updateRelayListEvent">;
}

/** Gives a new account its lists. They are stored whatever the relays answer: without them it looks like an old one. */
export function createFirstLists({ client, updates }: FirstListsDeps) {
  /** Many sign up on the way: the line may be gone just then, and nobody else would know these lists. */
  async function bringOut(urls: string[], event: NostrEvent, signer: Signer): Promise<void> {
    let pauseMs = RETRY_AFTER_MS;
    for (let count = 1; count <= MAX_TRIES; count++) {
      // After a switch relays must not learn that two accounts are one.
      const apart = client.pubkey === event.pubkey ? undefined : signer;
      const isOut = await client.publishEvent(urls, event, apart).then(
        () => true,
        () => false,
      );
      if (isOut) return;
      await untilOnline(pauseMs);
      pauseMs = Math.min(pauseMs * 2, LONGEST_PAUSE_MS);
    }
  }

  return async function publishFirstLists(signer: Signer): Promise<void> {
    const urls = getDefaultRelayUrls();
    async function publish(draft: DraftEvent, keep: (event: NostrEvent) => Promise<void>): Promise<void> {
      const event = await signEventWith(signer, draft);
      await keep(event);
      void bringOut(urls, event, signer);
    }
    await publish(createFollowListDraftEvent([]), updates.updateFollowListEvent);
    await publish(createMuteListDraftEvent([]), (event) => updates.updateMuteListEvent(event, []));
    const relays = urls.map((url) => ({ url, scope: "both" as const }));
    await publish(createRelayListDraftEvent(relays), updates.updateRelayListEvent);
  };
}
