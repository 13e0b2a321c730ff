import { type Ref, useEffect, useImperativeHandle, useRef } from "react";
import { NoteCardSkeleton } from "../../notes/cards/NoteCardSkeleton.tsx";
import { useCurrentRelays } from "../../providers/contexts/CurrentRelaysContext.ts";
import { type Feed, useFeed } from "../../providers/contexts/FeedContext.ts";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { PageHandle } from "../../ui/navigation/PrimaryPageContext.ts";
import { PrimaryPageLayout } from "../../ui/navigation/PrimaryPageLayout.tsx";
import { FeedSwitcherPopover } from "../switcher/FeedSwitcherPopover.tsx";
import { FollowingFeed } from "./FollowingFeed.tsx";
import { HomeWelcome } from "./HomeWelcome.tsx";
import { PinnedUsersFeed } from "./PinnedUsersFeed.tsx";
import { RelaysFeed } from "./RelaysFeed.tsx";
import "./NoteListPage.css";

/** The home screen: the feed that the user has chosen, with the choice as its title. */
export function NoteListPage({ ref }: { ref?: Ref<PageHandle> | undefined }) {
  const feed = useFeed();
  const { isSmallScreen } = useScreenSize();
  const title = (
    <h1 className="home-title">
      <FeedSwitcherPopover compact={isSmallScreen} />
    </h1>
  );
  const page = useRef<PageHandle>(null);
  useImperativeHandle(ref, () => ({ scrollToTop: (behavior) => page.current?.scrollToTop(behavior) }), []);
  useRelaysInView(feed.relayUrls);

  const { feedInfo, relayUrls } = feed;
  const feedKey = JSON.stringify([feedInfo, relayUrls]);
  const lastFeedKey = useRef(feedKey);
  useEffect(() => {
    if (lastFeedKey.current !== feedKey) page.current?.scrollToTop("instant");
    lastFeedKey.current = feedKey;
  }, [feedKey]);

  return (
    <PrimaryPageLayout ref={page} pageName="home" title={title} titlebar={title} displayScrollToTopButton>
      <HomeFeed {...feed} />
    </PrimaryPageLayout>
  );
}

function HomeFeed({ isReady, feedInfo }: Feed) {
  const t = useMessages();
  if (!isReady) {
    return (
      <div role="status" aria-label={t("loading...")}>
        <NoteCardSkeleton />
      </div>
    );
  }
  if (!feedInfo) return <HomeWelcome />;
  if (feedInfo.feedType === "following") return <FollowingFeed />;
  if (feedInfo.feedType === "pinned") return <PinnedUsersFeed />;
  return <RelaysFeed />;
}

/** What is written from here can go to the relays that one reads. */
function useRelaysInView(relayUrls: string[]): void {
  const { addRelayUrls, removeRelayUrls } = useCurrentRelays();
  const key = JSON.stringify(relayUrls);
  useEffect(() => {
    const urls: string[] = JSON.parse(key);
    if (urls.length === 0) return;
    addRelayUrls(urls);
    return () => removeRelayUrls(urls);
  }, [key, addRelayUrls, removeRelayUrls]);
}
