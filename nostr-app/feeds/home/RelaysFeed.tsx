import { useFeed } from "../../providers/contexts/FeedContext.ts";
import { isAlgoRelay } from "../../services/relays/relayFeatures.ts";
import type { FeedInfo } from "../../services/settings/feedInfo.ts";
import { relayInfoService } from "../../services/singletons.ts";
import { withTimeLimit } from "../../services/util/withTimeLimit.ts";
import { NormalFeed } from "../tabs/NormalFeed.tsx";
import { useFeedRequests } from "./useFeedRequests.ts";

function getFeedId(feedInfo: FeedInfo | null): string {
  if (!feedInfo?.id) return "relays-default";
  return `${feedInfo.feedType === "relay" ? "relay" : "relays"}-${feedInfo.id}`;
}

/** Notes don't wait longer for what their relays say about themselves. */
const PATIENCE_MS = 5000;

/** One ordinary relay among them is enough for a no, and so is one that says nothing about itself. */
async function areAlgoRelays(urlsText: string): Promise<boolean> {
  const urls: string[] = JSON.parse(urlsText);
  if (urls.length === 0) return false;
  const ordinaryRelays = urls.map(async (url) => {
    const info = await withTimeLimit(relayInfoService.getRelayInfo(url), PATIENCE_MS).catch(() => undefined);
    if (isAlgoRelay(info)) throw new Error(`${url} ranks its notes`);
  });
  return Promise.any(ordinaryRelays).then(
    () => false,
    () => true,
  );
}

/** What a relay has, or several. */
export function RelaysFeed() {
  const { relayUrls, feedInfo, isReady } = useFeed();
  // Each answer holds for its own relays only.
  const { found: isAlgoFeed } = useFeedRequests({
    owner: JSON.stringify(relayUrls),
    version: undefined,
    load: areAlgoRelays,
  });
  // It waits with its tabs on view, so that the chosen one stays from relay to relay.
  const isKnown = isReady && isAlgoFeed !== undefined;
  return (
    <NormalFeed
      feedId={getFeedId(feedInfo)}
      subRequests={isKnown ? [{ urls: relayUrls, filter: {} }] : []}
      areAlgoRelays={isAlgoFeed ?? false}
      showRelayCloseReason
    />
  );
}
