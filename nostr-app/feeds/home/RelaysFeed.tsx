import { NoteCardSkeleton } from "../../notes/cards/NoteCardSkeleton.tsx";
import { useFeed } from "../../providers/contexts/FeedContext.ts";
import { isAlgoRelay } from "../../services/relays/relayFeatures.ts";
import type { FeedInfo } from "../../services/settings/feedInfo.ts";
import { relayInfoService } from "../../services/singletons.ts";
import { NormalFeed } from "../tabs/NormalFeed.tsx";
import { useFeedRequests } from "./useFeedRequests.ts";

function getFeedId(feedInfo: FeedInfo | null): string {
  if (!feedInfo?.id) return "relays-default";
  return `${feedInfo.feedType === "relay" ? "relay" : "relays"}-${feedInfo.id}`;
}

/** A relay that says nothing about itself is an ordinary one. */
async function areAlgoRelays(urlsText: string): Promise<boolean> {
  try {
    const infos = await relayInfoService.getRelayInfos(JSON.parse(urlsText));
    return infos.every(isAlgoRelay);
  } catch (error) {
    console.warn("[feed] relays tell nothing about themselves:", error);
    return false;
  }
}

/** What a relay has, or several. */
export function RelaysFeed() {
  const { relayUrls, feedInfo } = useFeed();
  // Each answer holds for its own relays only.
  const isAlgoFeed = useFeedRequests({
    owner: JSON.stringify(relayUrls),
    version: undefined,
    load: areAlgoRelays,
  });
  if (isAlgoFeed === undefined) return <NoteCardSkeleton />;
  return (
    <NormalFeed
      feedId={getFeedId(feedInfo)}
      subRequests={[{ urls: relayUrls, filter: {} }]}
      areAlgoRelays={isAlgoFeed}
      showRelayCloseReason
    />
  );
}
