/*
 * Looks up what relays say about themselves, for one address or for a list. After `PATIENCE_MS`
 * both hooks stop reporting a fetch, though the lookup goes on and a later answer still shows. For
 * one address, a refreshed record from the service takes the place of the one looked up.
 */
import { useEffect, useState } from "react";
import type { RelayInfoRecord } from "../../services/database/records.ts";
import { isAlgoRelay } from "../../services/relays/relayFeatures.ts";
import { relayInfoService } from "../../services/singletons.ts";
import { useLookup } from "./useLookup.ts";

/** Nobody looks at a placeholder for longer. */
const PATIENCE_MS = 5000;

/** Whether the key has been waited for long enough. */
function useIsLate(key: string): boolean {
  // The late key is kept instead of a flag, so that another key isn't late in the very drawing
  // that brings it.
  const [lateKey, setLateKey] = useState<string>();
  useEffect(() => {
    const timer = setTimeout(() => setLateKey(key), PATIENCE_MS);
    return () => clearTimeout(timer);
  }, [key]);
  return lateKey === key;
}

/** What a relay says about itself. */
export function useFetchRelayInfo(url = "") {
  const isLate = useIsLate(url);
  const { isFetching, value } = useLookup(url || undefined, relayInfoService.getRelayInfo);
  // This outlives a change of address, which is why the address is compared again below.
  const [refreshed, setRefreshed] = useState<RelayInfoRecord>();
  useEffect(() => relayInfoService.listenRefreshed((info) => info.url === url && setRefreshed(info)), [url]);
  return {
    relayInfo: refreshed?.url === url ? refreshed : value,
    isFetching: (isFetching || !url) && !(isLate && url),
  };
}

async function fetchRelayInfos(key: string) {
  const urls: string[] = JSON.parse(key);
  const relayInfos = await relayInfoService.getRelayInfos(urls);
  // Addresses and records are matched by index, so both must have the same order.
  return {
    relayInfos,
    areAlgoRelays: relayInfos.every(isAlgoRelay),
    searchableRelayUrls: urls.filter((_, index) => relayInfos[index]?.supported_nips.includes(50)),
  };
}

const NOTHING_KNOWN: Awaited<ReturnType<typeof fetchRelayInfos>> = {
  relayInfos: [],
  areAlgoRelays: false,
  searchableRelayUrls: [],
};

/** The same of several relays, and what it means for a feed made of them. */
export function useFetchRelayInfos(urls: string[]) {
  // As text, a new array with the same addresses is no new key.
  const key = JSON.stringify(urls);
  const isLate = useIsLate(key);
  const { isFetching, latest } = useLookup(urls.length > 0 ? key : undefined, fetchRelayInfos);
  return { ...(latest?.value ?? NOTHING_KNOWN), isFetching: isFetching && !isLate };
}
