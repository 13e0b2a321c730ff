import { type RefObject, Suspense, useRef, useState } from "react";
import { useUserPreferences } from "../../providers/contexts/UserPreferencesContext.ts";
import { useUserTrust } from "../../providers/contexts/UserTrustContext.ts";
import { FeedTrustScoreFilterId } from "../../services/constants/policies.ts";
import type { FeedTab } from "../../services/constants/tabs.ts";
import { isMobileDevice } from "../../services/util/device.ts";
import { lazyPage } from "../../ui/navigation/lazyPage.tsx";
import { RefreshButton } from "../../ui/navigation/RefreshButton.tsx";
import { Tabs } from "../../ui/navigation/Tabs.tsx";
import { UserAggregationItemSkeleton } from "../aggregation/UserAggregationItemSkeleton.tsx";
import { NoteList, type NoteListProps } from "../list/NoteList.tsx";
import type { FeedListHandle } from "../list/useFeedHandle.ts";
import { KindFilter } from "./KindFilter.tsx";
import { TrustScoreFilter } from "./TrustScoreFilter.tsx";
import { useKindFilter } from "./useKindFilter.ts";

const UserAggregationList = lazyPage(
  async () => (await import("../aggregation/UserAggregationList.tsx")).UserAggregationList,
);
const CustomizeFeedTabsDialog = lazyPage(
  async () => (await import("./CustomizeFeedTabsDialog.tsx")).CustomizeFeedTabsDialog,
);

/** The user has chosen everybody in them. */
const FEEDS_OF_TRUSTED: readonly string[] = [FeedTrustScoreFilterId.FOLLOWING, FeedTrustScoreFilterId.PINNED];

interface NormalFeedProps
  extends Pick<NoteListProps, "subRequests" | "areAlgoRelays" | "showRelayCloseReason" | "isPubkeyFeed"> {
  /** The choice of kinds and the trust score are kept under it. */
  feedId: string;
  /** Leaves out the tab that shows people in place of notes. */
  disable24hMode?: boolean;
  /** What the refresh button does besides loading the list anew. */
  onRefresh?: () => void;
}

/** A feed under the user's tabs, with the filters that hold for it. */
export function NormalFeed({ feedId, disable24hMode = false, onRefresh, ...listProps }: NormalFeedProps) {
  const { getShowKinds } = useKindFilter();
  const { getMinTrustScore } = useUserTrust();
  const { tabs, tab, chooseTab } = useFeedTabs(disable24hMode);
  const [isCustomizing, setIsCustomizing] = useState<boolean>();
  const [isTrustOpen, setIsTrustOpen] = useState(false);
  const anchor = useRef<HTMLDivElement>(null);
  const list = useRef<FeedListHandle>(null);

  const feedKinds = getShowKinds(feedId);
  const isTrustFiltered = !FEEDS_OF_TRUSTED.includes(feedId);
  const hasKindFilter =
    tab !== undefined && !tab.kinds && listProps.subRequests.every(({ filter }) => !filter.kinds);

  function handleTabChange(id: string) {
    chooseTab(id);
    anchor.current?.scrollIntoView({ behavior: "smooth", block: "start" });
  }
  function handleRefresh() {
    onRefresh?.();
    list.current?.refresh();
  }
  const options = (
    <>
      {!isMobileDevice() && <RefreshButton onClick={handleRefresh} />}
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
      <Tabs
        tabs={tabs.map(({ id, label, builtin }) => ({ value: id, label, isOwnName: !builtin }))}
        value={tab?.id ?? ""}
        onTabChange={handleTabChange}
        onCustomize={() => setIsCustomizing(true)}
        options={options}
        active={isTrustOpen}
      />
      {isCustomizing !== undefined && (
        <Suspense>
          <CustomizeFeedTabsDialog open={isCustomizing} onOpenChange={setIsCustomizing} />
        </Suspense>
      )}
      <div ref={anchor} className="feed-anchor" />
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

function TabList({ tab, ...props }: TabListProps) {
  if (tab.builtin !== "24h") return <NoteList {...props} hideReplies={tab.hideReplies ?? false} />;
  return (
    <Suspense fallback={<UserAggregationItemSkeleton />}>
      <UserAggregationList {...props} />
    </Suspense>
  );
}

/** The tabs on view, and the one that the reader has chosen, as long as it is among them. */
function useFeedTabs(disable24hMode: boolean) {
  const { feedTabs } = useUserPreferences();
  const [chosenId, setChosenId] = useState<string>();
  const tabs = feedTabs.filter(({ hidden, builtin }) => !hidden && !(disable24hMode && builtin === "24h"));
  const tab = tabs.find(({ id }) => id === chosenId) ?? tabs[0];
  if (tab && tab.id !== chosenId) setChosenId(tab.id);
  return { tabs, tab, chooseTab: setChosenId };
}
