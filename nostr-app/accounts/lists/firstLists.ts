import type { OwnListUpdates } from "../../providers/contexts/NostrContext.ts";
import { type Signer, signEventWith } from "../../services/client/signer.ts";
import {
  createFollowListDraftEvent,
  createMuteListDraftEvent,
  createRelayListDraftEvent,
} from "../../services/events/listDrafts.ts";
import { getDefaultRelayUrls } from "../../services/relays/relayUrls.ts";
import type { LocalStorageService } from "../../services/settings/localStorageService.ts";

export interface FirstListsDeps {
  storage: Pick<LocalStorageService, "setRelaysAwaitingLists">;
  updates: Pick<OwnListUpdates, "updateFollowListEvent" | "updateMuteListEvent" | "updateRelayListEvent">;
}

/**
 * Gives a new account its lists. They are stored whatever the relays answer: without them it looks like an old one. Many
 * sign up on the way: relays that can't be reached just then get them later, as those to which an account moves.
 */
export function createFirstLists({ storage, updates }: FirstListsDeps) {
  return async function publishFirstLists(signer: Signer): Promise<void> {
    const urls = getDefaultRelayUrls();
    await updates.updateFollowListEvent(await signEventWith(signer, createFollowListDraftEvent([])));
    await updates.updateMuteListEvent(await signEventWith(signer, createMuteListDraftEvent([])), []);
    const relays = urls.map((url) => ({ url, scope: "both" as const }));
    const relayList = await signEventWith(signer, createRelayListDraftEvent(relays));
    storage.setRelaysAwaitingLists(relayList.pubkey, urls);
    await updates.updateRelayListEvent(relayList);
  };
}
