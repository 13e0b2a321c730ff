import { useEffect } from "react";
import { useCurrentRelays } from "../contexts/CurrentRelaysContext.ts";

/**
 * Counts these relays as chosen while their notes are on the screen. What is written from there can go to them too. Those
 * that a link from outside has brought (`isByLink`) learn who reads only after a press.
 */
export function useRelaysInView(relayUrls: string[], isByLink = false): void {
  const { addRelayUrls, removeRelayUrls } = useCurrentRelays();
  const key = JSON.stringify(relayUrls);
  useEffect(() => {
    const urls: string[] = JSON.parse(key);
    if (urls.length === 0) return;
    addRelayUrls(urls, isByLink);
    return () => removeRelayUrls(urls);
  }, [key, isByLink, addRelayUrls, removeRelayUrls]);
}
