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

export interface FirstListsDeps {
  client: Pick<ClientService, "publishEvent">;
  updates: Pick<OwnListUpdates, "updateFollowListEvent" | "updateMuteListEvent" | "updateRelayListEvent">;
}

/** Gives a new account its lists. They are stored whatever the relays answer: without them it looks like an old one. */
export function createFirstLists({ client, updates }: FirstListsDeps) {
  return async function publishFirstLists(signer: Signer): Promise<void> {
    const urls = getDefaultRelayUrls();
    async function publish(draft: DraftEvent, keep: (event: NostrEvent) => Promise<void>): Promise<void> {
      const event = await signEventWith(signer, draft);
      await keep(event);
      client.publishEvent(urls, event).catch(() => {});
    }
    await publish(createFollowListDraftEvent([]), updates.updateFollowListEvent);
    await publish(createMuteListDraftEvent([]), (event) => updates.updateMuteListEvent(event, []));
    const relays = urls.map((url) => ({ url, scope: "both" as const }));
    await publish(createRelayListDraftEvent(relays), updates.updateRelayListEvent);
  };
}
