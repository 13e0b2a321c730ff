import { type ReactNode, useCallback, useEffect, useMemo, useRef, useState } from "react";
import type { FeedInfo } from "../../services/settings/feedInfo.ts";
import { localStorageService } from "../../services/singletons.ts";
import { LatestRun } from "../../services/util/latestRun.ts";
import { useFavoriteRelays } from "../contexts/FavoriteRelaysContext.ts";
import { type Feed, FeedContext } from "../contexts/FeedContext.ts";
import { useNostr } from "../contexts/NostrContext.ts";
import { useLatest } from "../hooks/useLatest.ts";
import { chooseFeed, getFirstFeed } from "./chooseFeed.ts";

type FeedState = Omit<Feed, "switchFeed">;

const NO_FEED: FeedState = { feedInfo: null, relayUrls: [], isReady: true };
const UNKNOWN_FEED: FeedState = { ...NO_FEED, isReady: false };

const isPersonal = (feedInfo: FeedInfo | null | undefined) =>
  feedInfo?.feedType === "following" || feedInfo?.feedType === "pinned";

/** What this account reads first, if nothing needs to be looked up for it. */
function getPersonalFeed(pubkey: string | null): FeedState | undefined {
  const feedInfo = getFirstFeed(pubkey);
  return pubkey && feedInfo && isPersonal(feedInfo) ? { feedInfo, relayUrls: [], isReady: true } : undefined;
}

/** Keeps what the home screen shows. Stands inside `FavoriteRelaysProvider`. */
export function FeedProvider({ children }: { children: ReactNode }) {
  const { pubkey, isInitialized } = useNostr();
  const { relaySets } = useFavoriteRelays();
  const [feed, setFeed] = useState(() => (isInitialized && getPersonalFeed(pubkey)) || UNKNOWN_FEED);
  /** Whose feed stood there from the first drawing on. */
  const firstReader = useRef(feed.isReady ? pubkey : undefined);
  const [choices] = useState(() => new LatestRun());
  const getLatest = useLatest({ pubkey, relaySets, feed });

  /** Stores what the user has chosen; what else an account is shown must not take the place of that. */
  const showFeed = useCallback(
    async (isChosen: boolean, ...[feedType, options = {}]: Parameters<Feed["switchFeed"]>) => {
      const reader = getLatest();
      if (feedType) setFeed((current) => ({ ...current, isReady: false }));
      const choosing = async () => {
        const choice = feedType && (await chooseFeed(feedType, options, reader));
        // A set of relays may be gone, or nobody can tell now what is in it.
        const isLost = feedType && !choice && !isChosen;
        return { choice: isLost ? await chooseFeed("following", options, reader) : choice };
      };
      const result = await choices.run(choosing);
      // A newer choice sees to the rest.
      if (!result) return;
      const { choice } = result;
      if (!feedType) setFeed(NO_FEED);
      else if (!choice || getLatest().pubkey !== reader.pubkey) {
        setFeed((current) => ({ ...current, isReady: true }));
      } else {
        if (isChosen) localStorageService.setFeedInfo(choice.feedInfo, reader.pubkey);
        setFeed({ ...choice, isReady: true });
      }
    },
    [getLatest, choices],
  );
  const switchFeed: Feed["switchFeed"] = useCallback((...choice) => showFeed(true, ...choice), [showFeed]);

  useEffect(() => {
    if (!isInitialized) return;
    const { feedInfo } = getLatest().feed;
    if (feedInfo && firstReader.current === pubkey) return;
    firstReader.current = undefined;
    if (feedInfo && !isPersonal(feedInfo)) return;
    // Whoever comes next may have pinned nobody.
    const next = pubkey && feedInfo?.feedType === "following" ? feedInfo : getFirstFeed(pubkey);
    showFeed(false, next?.feedType ?? null, {
      pubkey,
      relay: next?.id ?? null,
      activeRelaySetId: next?.id,
    });
  }, [isInitialized, pubkey, getLatest, showFeed]);

  // The user may change the set while the home screen shows it.
  const chosenSet =
    feed.feedInfo?.feedType === "relays" && relaySets.find(({ id }) => id === feed.feedInfo?.id);
  const { relayUrls } = chosenSet || feed;
  const value = useMemo(() => ({ ...feed, relayUrls, switchFeed }), [feed, relayUrls, switchFeed]);
  return <FeedContext value={value}>{children}</FeedContext>;
}
