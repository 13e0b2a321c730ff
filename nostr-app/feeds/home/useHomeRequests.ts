import { useEffect, useState } from "react";
import { useFeed } from "../../providers/contexts/FeedContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import type { SubRequest } from "../../services/client/relayChoice.ts";
import { clientService } from "../../services/singletons.ts";
import { untilOnline } from "../../services/util/untilOnline.ts";

const RETRY_AFTER_MS = 30_000;

/** Where the notes of the chosen feed are asked for; nothing until that is known. */
export function useHomeRequests(): SubRequest[] | undefined {
  const { pubkey } = useNostr();
  const { feedInfo, relayUrls, isReady } = useFeed();
  const [requests, setRequests] = useState<SubRequest[]>();
  const feedType = feedInfo?.feedType;
  const relayKey = relayUrls.join(" ");

  useEffect(() => {
    setRequests(undefined);
    if (!isReady) return;
    const ended = new AbortController();
    const { signal } = ended;
    async function load(): Promise<SubRequest[]> {
      if (feedType !== "following" || !pubkey)
        return [{ urls: relayKey.split(" ").filter(Boolean), filter: {} }];
      const followings = await clientService.fetchFollowings(pubkey);
      return clientService.generateSubRequestsForPubkeys([pubkey, ...followings], pubkey);
    }
    async function findRequests(): Promise<void> {
      while (!signal.aborted) {
        try {
          const found = await load();
          if (!signal.aborted) setRequests(found);
          return;
        } catch (error) {
          console.error("[feed] could not find its relays:", error);
          await untilOnline(RETRY_AFTER_MS, signal);
        }
      }
    }
    void findRequests();
    return () => ended.abort();
  }, [isReady, feedType, relayKey, pubkey]);
  return requests;
}
