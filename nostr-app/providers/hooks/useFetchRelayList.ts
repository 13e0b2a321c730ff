/*
 * Finds somebody's relay list and parses it by the onion setting of this device. An event is used
 * directly, `null` is asked for again through the loader, and `undefined` becomes a
 * `NoAnswerError`, which the lookup turns into `isSilent`.
 */
import { RelayList as RelayListKind } from "nostr-tools/kinds";
import { NoAnswerError } from "../../services/client/lookups/lookUp.ts";
import { parseRelayList, type RelayList } from "../../services/events/relayList.ts";
import { clientService, localStorageService } from "../../services/singletons.ts";
import { useLookup } from "./useLookup.ts";

const NO_RELAYS: RelayList = { write: [], read: [], originalRelays: [] };

/** Fails when no relay could tell. */
async function findRelayList(pubkey: string): Promise<RelayList> {
  const kind = RelayListKind;
  const [known] = await clientService.fetchReplaceableEventsFromBigRelays([pubkey], kind);
  if (known === undefined) throw new NoAnswerError();
  // A stored "none" may be over.
  const event = known ?? (await clientService.replaceableEventFromBigRelaysDataloader.load({ pubkey, kind }));
  return parseRelayList(event, localStorageService.getFilterOutOnionRelays());
}

/** Where somebody writes and reads. */
export function useFetchRelayList(pubkey?: string | null) {
  // A list without original relays is shown but counts as not found, so it is looked up again once
  // the network is back.
  const { isFetching, isSilent, value } = useLookup(
    pubkey || undefined,
    findRelayList,
    ({ originalRelays }) => originalRelays.length > 0,
  );
  return { relayList: value ?? NO_RELAYS, isFetching, isSilent };
}
