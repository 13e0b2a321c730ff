import { Info } from "lucide-react";
import { type Ref, Suspense, useEffect, useImperativeHandle, useRef, useState } from "react";
import { NoteCardSkeleton } from "../../notes/cards/NoteCardSkeleton.tsx";
import { type Feed, useFeed } from "../../providers/contexts/FeedContext.ts";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { useRelaysInView } from "../../providers/hooks/useRelaysInView.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { lazyPage } from "../../ui/navigation/lazyPage.tsx";
import type { PageHandle } from "../../ui/navigation/PrimaryPageContext.ts";
import { PrimaryPageLayout } from "../../ui/navigation/PrimaryPageLayout.tsx";
import { FeedSwitcherPopover } from "../switcher/FeedSwitcherPopover.tsx";
import { FollowingFeed } from "./FollowingFeed.tsx";
import { HomeWelcome } from "./HomeWelcome.tsx";
import { LastScreenKeeper } from "./LastScreenKeeper.ts";
import { PinnedUsersFeed } from "./PinnedUsersFeed.tsx";
import { RelaysFeed } from "./RelaysFeed.tsx";
import "./NoteListPage.css";

const RelayInfo = lazyPage(async () => (await import("../relays/info/RelayInfo.tsx")).RelayInfo);

/** The home screen: the feed that the user has chosen, with the choice as its title. */
export function NoteListPage({ ref }: { ref?: Ref<PageHandle> | undefined }) {
  const feed = useFeed();
  const { isSmallScreen } = useScreenSize();
  const [isInfoShown, setIsInfoShown] = useState(false);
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

  function handleInfo() {
    setIsInfoShown(!isInfoShown);
    if (!isInfoShown) page.current?.scrollToTop("smooth");
  }
  const relayUrl = feedInfo?.feedType === "relay" ? relayUrls[0] : undefined;
  const infoButton = relayUrl && <InfoButton isOn={isInfoShown} onClick={handleInfo} />;
  const title = (
    <h1 className="home-title">
      <FeedSwitcherPopover compact={isSmallScreen} />
    </h1>
  );
  const titlebar = (
    <>
      {title}
      {infoButton}
    </>
  );
  return (
    <PrimaryPageLayout
      ref={page}
      pageName="home"
      title={title}
      controls={infoButton}
      titlebar={titlebar}
      displayScrollToTopButton
    >
      {isInfoShown && relayUrl && (
        <Suspense>
          <RelayInfo url={relayUrl} className="home-relay" />
        </Suspense>
      )}
      <HomeFeed {...feed} />
      <LastScreenKeeper />
    </PrimaryPageLayout>
  );
}

function InfoButton({ isOn, onClick }: { isOn: boolean; onClick: () => void }) {
  const t = useMessages();
  return (
    <Button
      variant="ghost"
      size="titlebar-icon"
      className="home-info"
      title={t("Details")}
      aria-label={t("Details")}
      aria-pressed={isOn}
      onClick={onClick}
    >
      <Info aria-hidden />
    </Button>
  );
}

export function HomeFeed({ isReady, feedInfo }: Pick<Feed, "isReady" | "feedInfo">) {
  const t = useMessages();
  // It stays while another relay is chosen, and its tab with it.
  if (feedInfo?.feedType === "relay" || feedInfo?.feedType === "relays") return <RelaysFeed />;
  if (!isReady) {
    return (
      <div role="status" aria-label={t("loading...")}>
        <NoteCardSkeleton />
      </div>
    );
  }
  if (!feedInfo) return <HomeWelcome />;
  return feedInfo.feedType === "following" ? <FollowingFeed /> : <PinnedUsersFeed />;
}
