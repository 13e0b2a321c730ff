import { useEffect, useState } from "react";
import { useFeed } from "../../providers/contexts/FeedContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import type { SubRequest } from "../../services/client/relayChoice.ts";
import { clientService } from "../../services/singletons.ts";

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
    let isWanted = true;
    async function load(): Promise<SubRequest[]> {
      if (feedType !== "following" || !pubkey)
        return [{ urls: relayKey.split(" ").filter(Boolean), filter: {} }];
      const followings = await clientService.fetchFollowings(pubkey);
      return clientService.generateSubRequestsForPubkeys([pubkey, ...followings], pubkey);
    }
    load().then(
      (found) => isWanted && setRequests(found),
      (error: unknown) => console.error("[feed] could not find its relays:", error),
    );
    return () => {
      isWanted = false;
    };
  }, [isReady, feedType, relayKey, pubkey]);
  return requests;
}
