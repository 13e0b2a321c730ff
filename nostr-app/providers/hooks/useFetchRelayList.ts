import type { RelayList } from "../../services/events/relayList.ts";
import { clientService } from "../../services/singletons.ts";
import { useLookup } from "./useLookup.ts";

const NO_RELAYS: RelayList = { write: [], read: [], originalRelays: [] };

async function fetchRelayList(pubkey: string): Promise<RelayList> {
  try {
    return await clientService.fetchRelayList(pubkey);
  } catch (error) {
    console.error("[relays] a relay list was not loaded:", error);
    return NO_RELAYS;
  }
}

/** Where somebody writes and reads. */
export function useFetchRelayList(pubkey?: string | null) {
  const { isFetching, isSilent, value } = useLookup(
    pubkey || undefined,
    fetchRelayList,
    ({ originalRelays }) => originalRelays.length > 0,
  );
  return { relayList: value ?? NO_RELAYS, isFetching, isSilent };
}
