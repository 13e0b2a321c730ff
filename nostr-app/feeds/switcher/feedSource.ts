import { COMMUNITY_RELAY_SETS, COMMUNITY_RELAYS, IS_COMMUNITY_MODE } from "../../services/constants/urls.ts";
import type { RelaySet } from "../../services/relays/relaySet.ts";
import type { FeedInfo } from "../../services/settings/feedInfo.ts";
import { simplifyUrl } from "../../services/util/urlTests.ts";

/** A build for one community may offer a single feed. */
export const canChooseFeed = !IS_COMMUNITY_MODE || COMMUNITY_RELAY_SETS.length + COMMUNITY_RELAYS.length > 1;

interface NamedFeed {
  feedInfo: FeedInfo | null;
  relayUrls: string[];
  relaySets: readonly RelaySet[];
}

/** What the title calls the feed: a message key, or a name that people have given. */
export function getFeedName({
  feedInfo,
  relayUrls,
  relaySets,
}: NamedFeed): { key: string } | { name: string } {
  if (feedInfo?.feedType === "following") return { key: "Following" };
  if (feedInfo?.feedType === "pinned") return { key: "Special Follow" };
  const [url] = relayUrls;
  if (!feedInfo || !url) return { key: "Choose a feed" };
  if (feedInfo.feedType === "relay") return { name: simplifyUrl(feedInfo.id ?? url) };
  const set = [...relaySets, ...COMMUNITY_RELAY_SETS].find(({ id }) => id === feedInfo.id);
  return { name: set?.name || feedInfo.name || feedInfo.id || "" };
}
