import type { OwnListUpdates } from "../../providers/contexts/NostrContext.ts";
import { type Signer, signEventWith } from "../../services/client/signer.ts";
import type { DraftEvent } from "../../services/events/draftEvent.ts";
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
 * They are as old as the key: whoever has used its backup elsewhere meanwhile has newer ones, which stay.
 */
export function createFirstLists({ storage, updates }: FirstListsDeps) {
  return async function publishFirstLists(signer: Signer, madeAtMs: number): Promise<void> {
    const urls = getDefaultRelayUrls();
    const created_at = Math.floor(madeAtMs / 1000);
    const sign = (draft: DraftEvent) => signEventWith(signer, { ...draft, created_at });
    await updates.updateFollowListEvent(await sign(createFollowListDraftEvent([])));
    await updates.updateMuteListEvent(await sign(createMuteListDraftEvent([])), []);
    const relays = urls.map((url) => ({ url, scope: "both" as const }));
    const relayList = await sign(createRelayListDraftEvent(relays));
    storage.setRelaysAwaitingLists(relayList.pubkey, urls);
    await updates.updateRelayListEvent(relayList);
  };
}
