/*
 * Joins the user's tabs, the filters and the list of one feed. The chosen tab decides what is
 * drawn: notes, or people for the builtin "24h" tab. The kinds come from the tab or else from the
 * choice kept under `feedId`, which also gives the trust score. The refresh button and the kind
 * filter reach the list through one shared ref.
 */
import { type RefObject, Suspense, useRef, useState } from "react";
import { useUserPreferences } from "../../providers/contexts/UserPreferencesContext.ts";
import { useUserTrust } from "../../providers/contexts/UserTrustContext.ts";
import { FeedTrustScoreFilterId } from "../../services/constants/policies.ts";
import type { FeedTab } from "../../services/constants/tabs.ts";
import { isMobileDevice } from "../../services/util/device.ts";
import { lazyPage } from "../../ui/navigation/lazyPage.tsx";
import { RefreshButton } from "../../ui/navigation/RefreshButton.tsx";
import { UserAggregationItemSkeleton } from "../aggregation/UserAggregationItemSkeleton.tsx";
import { NoteList, type NoteListProps } from "../list/NoteList.tsx";
import type { FeedListHandle } from "../list/useFeedHandle.ts";
import { FeedTabs, useChosenTab } from "./FeedTabs.tsx";
import { KindFilter } from "./KindFilter.tsx";
import { listShownTabs } from "./listShownTabs.ts";
import { TrustScoreFilter } from "./TrustScoreFilter.tsx";
import { useKindFilter } from "./useKindFilter.ts";

const UserAggregationList = lazyPage(
  async () => (await import("../aggregation/UserAggregationList.tsx")).UserAggregationList,
);

/** The user has chosen everybody in them. */
const FEEDS_OF_TRUSTED: readonly string[] = [FeedTrustScoreFilterId.FOLLOWING, FeedTrustScoreFilterId.PINNED];

interface NormalFeedProps
  extends Pick<
    NoteListProps,
    "subRequests" | "firstNotes" | "areAlgoRelays" | "showRelayCloseReason" | "isPubkeyFeed" | "onRefresh"
  > {
  /** The choice of kinds and the trust score are kept under it. */
  feedId: string;
  /** Leaves out the tab that shows people in place of notes. */
  disable24hMode?: boolean;
}

/** A feed under the user's tabs, with the filters that hold for it. */
export function NormalFeed({ feedId, disable24hMode = false, ...listProps }: NormalFeedProps) {
  const { getShowKinds } = useKindFilter();
  const { getMinTrustScore } = useUserTrust();
  const { feedTabs } = useUserPreferences();
  const tabs = listShownTabs(feedTabs, disable24hMode);
  const { tab, chooseTab } = useChosenTab(tabs);
  const [isTrustOpen, setIsTrustOpen] = useState(false);
  // Null at first. The calls use `?.`, so a press before a list has put its handle here does
  // nothing.
  const list = useRef<FeedListHandle>(null);

  const feedKinds = getShowKinds(feedId);
  // Decides two things that must agree: whether the trust button is offered, and whether a stored
  // score counts. Without the filter the threshold is 0, whatever is stored for the feed.
  const isTrustFiltered = !FEEDS_OF_TRUSTED.includes(feedId);
  // The filter is offered only where the choice decides alone. A tab with its own `kinds` goes
  // before it, even with an empty array, and one sub-request that names kinds is enough to hide
  // the button. With no sub-requests `every` is true, so only the tab counts.
  const hasKindFilter =
    tab !== undefined && !tab.kinds && listProps.subRequests.every(({ filter }) => !filter.kinds);

  const options = (
    <>
      {!isMobileDevice() && <RefreshButton onClick={() => list.current?.refresh()} />}
      {isTrustFiltered && <TrustScoreFilter filterId={feedId} onOpenChange={setIsTrustOpen} />}
      {hasKindFilter && (
        <KindFilter
          feedId={feedId}
          showKinds={feedKinds}
          onShowKindsChange={() => list.current?.scrollToTop()}
        />
      )}
    </>
  );
  return (
    <>
      <FeedTabs tabs={tabs} tab={tab} onTabChange={chooseTab} options={options} active={isTrustOpen} />
      {tab && (
        <TabList
          {...listProps}
          ref={list}
          tab={tab}
          showKinds={tab.kinds ?? feedKinds}
          trustScoreThreshold={isTrustFiltered ? getMinTrustScore(feedId) : 0}
        />
      )}
    </>
  );
}

type TabListProps = Omit<NoteListProps, "ref"> & { ref: RefObject<FeedListHandle | null>; tab: FeedTab };

function TabList({ tab, firstNotes, ...props }: TabListProps) {
  // `firstNotes` and `hideReplies` go to the note list only. The ref travels in `props`, so either
  // list receives it.
  if (tab.builtin !== "24h") {
    return <NoteList {...props} firstNotes={firstNotes} hideReplies={tab.hideReplies ?? false} />;
  }
  return (
    <Suspense fallback={<UserAggregationItemSkeleton />}>
      <UserAggregationList {...props} />
    </Suspense>
  );
}
