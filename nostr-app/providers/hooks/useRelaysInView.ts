import { useEffect } from "react";
import { useCurrentRelays } from "../contexts/CurrentRelaysContext.ts";

/** Counts these relays as chosen while their notes are on the screen. What is written from there can go to them too. */
export function useRelaysInView(relayUrls: string[]): void {
  const { addRelayUrls, removeRelayUrls } = useCurrentRelays();
  const key = JSON.stringify(relayUrls);
  useEffect(() => {
    const urls: string[] = JSON.parse(key);
    if (urls.length === 0) return;
    addRelayUrls(urls);
    return () => removeRelayUrls(urls);
  }, [key, addRelayUrls, removeRelayUrls]);
}
