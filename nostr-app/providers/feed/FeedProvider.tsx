import { type ReactNode, useCallback, useEffect, useMemo, useState } from "react";
import { localStorageService } from "../../services/singletons.ts";
import { LatestRun } from "../../services/util/latestRun.ts";
import { useFavoriteRelays } from "../contexts/FavoriteRelaysContext.ts";
import { type Feed, FeedContext } from "../contexts/FeedContext.ts";
import { useNostr } from "../contexts/NostrContext.ts";
import { useLatest } from "../hooks/useLatest.ts";
import { chooseFeed, getFirstFeed } from "./chooseFeed.ts";

type FeedState = Omit<Feed, "switchFeed">;

const NO_FEED: FeedState = { feedInfo: null, relayUrls: [], isReady: true };

/** Keeps what the home screen shows. Stands inside `FavoriteRelaysProvider`. */
export function FeedProvider({ children }: { children: ReactNode }) {
  const { pubkey, isInitialized } = useNostr();
  const { relaySets } = useFavoriteRelays();
  const [feed, setFeed] = useState<FeedState>({ ...NO_FEED, isReady: false });
  const [choices] = useState(() => new LatestRun());
  const getLatest = useLatest({ pubkey, relaySets, feed });

  const switchFeed: Feed["switchFeed"] = useCallback(
    async (feedType, options = {}) => {
      const reader = getLatest();
      if (feedType) setFeed((current) => ({ ...current, isReady: false }));
      const choosing = async () => ({ choice: feedType && (await chooseFeed(feedType, options, reader)) });
      const result = await choices.run(choosing);
      // A newer choice sees to the rest.
      if (!result) return;
      const { choice } = result;
      if (!feedType) setFeed(NO_FEED);
      else if (!choice || getLatest().pubkey !== reader.pubkey) {
        setFeed((current) => ({ ...current, isReady: true }));
      } else {
        localStorageService.setFeedInfo(choice.feedInfo, reader.pubkey);
        setFeed({ ...choice, isReady: true });
      }
    },
    [getLatest, choices],
  );

  useEffect(() => {
    if (!isInitialized) return;
    const { feedInfo } = getLatest().feed;
    const isPersonal = feedInfo?.feedType === "following" || feedInfo?.feedType === "pinned";
    if (feedInfo && !isPersonal) return;
    const next = isPersonal && pubkey ? feedInfo : getFirstFeed(pubkey);
    switchFeed(next?.feedType ?? null, { pubkey, relay: next?.id ?? null, activeRelaySetId: next?.id });
  }, [isInitialized, pubkey, getLatest, switchFeed]);

  const value = useMemo(() => ({ ...feed, switchFeed }), [feed, switchFeed]);
  return <FeedContext value={value}>{children}</FeedContext>;
}
