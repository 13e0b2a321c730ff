/*
 * Shows a feed as a list of people instead of notes, over a time window that the reader can extend
 * day by day. useWindow subscribes to the feed and has older pages fetched back to the window's
 * start; People filters these events, groups them by author and puts pinned authors first. The
 * groups are also saved under the feed's id, which the page of a single person is opened with.
 * Notes that arrive later are held apart until the reader asks for them.
 */
import { RefreshCw } from "lucide-react";
import { type Ref, useEffect, useMemo, useRef, useState } from "react";
import { usePinnedUsers } from "../../providers/contexts/PinnedUsersContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { SubRequest } from "../../services/client/relayChoice.ts";
import { mergeTwoTimelines } from "../../services/client/timelines/mergeTimelines.ts";
import { isRepostEvent } from "../../services/events/references.ts";
import { toNote, toUserAggregation } from "../../services/links.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { LoadingBar } from "../../ui/LoadingBar.tsx";
import { ListEntry } from "../../ui/lists/ListEntry.tsx";
import { PullToRefresh } from "../../ui/lists/PullToRefresh.tsx";
import { useInfiniteScroll } from "../../ui/lists/useInfiniteScroll.ts";
import { useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import { LoginWanted } from "../list/LoginWanted.tsx";
import { NewNotesButton } from "../list/NewNotesButton.tsx";
import { type FeedListHandle, useFeedHandle } from "../list/useFeedHandle.ts";
import { useFeedTimeline } from "../list/useFeedTimeline.ts";
import { type FillState, fillWindow } from "./fillWindow.ts";
import { UserAggregationItem } from "./UserAggregationItem.tsx";
import { UserAggregationItemSkeleton } from "./UserAggregationItemSkeleton.tsx";
import { useAggregatedEvents, useFiltered } from "./useAggregatedEvents.ts";
import { type UserAggregation, userAggregationService } from "./userAggregationService.ts";
import "../list/feedList.css";
import "./UserAggregationList.css";

/** Events per subscription, and per page of older ones. */
const AGGREGATION_LIMIT = 500;
/** Rows shown at first, and added at each step of the reader. */
const AGGREGATION_SHOW_STEP = 20;
/**
 * In seconds, like the time of events.
 */
const DAY = 24 * 60 * 60;

const nowInSeconds = () => Math.floor(Date.now() / 1000);

interface UserAggregationListProps {
  ref?: Ref<FeedListHandle> | undefined;
  subRequests: SubRequest[];
  showKinds?: number[] | undefined;
  filterMutedNotes?: boolean;
  areAlgoRelays?: boolean;
  showRelayCloseReason?: boolean;
  isPubkeyFeed?: boolean;
  trustScoreThreshold?: number | undefined;
  onRefresh?: (() => void) | undefined;
}

/** Who has posted in a feed since yesterday: a row for each person, with those first whom the user has pinned. */
export function UserAggregationList({ ref, ...props }: UserAggregationListProps) {
  const anchor = useRef<HTMLDivElement>(null);
  // A changed feedKey remounts People, which starts again with a window of one day and no rows
  // marked as new.
  const { feedKey, scrollToTop, reload, pull } = useFeedHandle(ref, anchor, props);
  // Depends on the requests and kinds only. Saved groups and viewed times are both filed under it.
  const feedId = userAggregationService.getFeedId(props.subRequests, props.showKinds);
  // What a page of one person shows stays while the list is only out of view.
  useEffect(() => () => userAggregationService.clearAggregations(feedId), [feedId]);

  return (
    <div className="aggregations">
      <div ref={anchor} className="feed-anchor" />
      <PullToRefresh onRefresh={pull}>
        <People key={feedKey} {...props} feedId={feedId} scrollToTop={scrollToTop} reload={reload} />
      </PullToRefresh>
    </div>
  );
}

interface PeopleProps extends Omit<UserAggregationListProps, "ref"> {
  feedId: string;
  scrollToTop: FeedListHandle["scrollToTop"];
  reload: () => void;
}

function People({ feedId, scrollToTop, reload, ...props }: PeopleProps) {
  const { filterMutedNotes = true, areAlgoRelays = false, trustScoreThreshold = 0 } = props;
  const t = useMessages();
  const { push } = useSecondaryPage();
  const { pinnedPubkeySet } = usePinnedUsers();
  // Fixed when the list mounts and moved only by handleEarlier. A start that followed the clock
  // would change on each drawing and restart the filling of the window.
  const [since, setSince] = useState(() => nowInSeconds() - DAY);
  // Whose rows are marked as new: the authors of the batch shown last, less those opened since.
  const [newPubkeys, setNewPubkeys] = useState<ReadonlySet<string>>(new Set());
  const othersAnchor = useRef<HTMLDivElement>(null);
  const { timeline, state, isLoading, hasFailed } = useWindow(props, since);

  const filterEvents = useAggregatedEvents({ since, filterMutedNotes, trustScoreThreshold });
  const { events, storedEvents, newEvents, areAllHeard, reachedEnd } = state;
  // Stored and received events become one timeline before filtering, so that a person's count
  // covers both.
  const allEvents = useMemo(() => mergeTwoTimelines(events, storedEvents), [events, storedEvents]);
  const { value: shownEvents, isWorking } = useFiltered(filterEvents, allEvents);
  // Filtered like the list itself, so the button for new notes announces just what would appear.
  const { value: shownNewEvents } = useFiltered(filterEvents, newEvents);

  const aggregations = useMemo(() => userAggregationService.aggregateByUser(shownEvents), [shownEvents]);
  // Saved again after each change, so that a person's page finds the groups as this list shows
  // them.
  useEffect(() => userAggregationService.saveAggregations(feedId, aggregations), [feedId, aggregations]);
  // Both parts keep the order that aggregateByUser gave them. Pinned people are all drawn at once;
  // only the others are shown in steps.
  const [pinned, others] = useMemo(() => {
    const isPinned = ({ pubkey }: UserAggregation) => pinnedPubkeySet.has(pubkey);
    return [aggregations.filter(isPinned), aggregations.filter((aggregation) => !isPinned(aggregation))];
  }, [aggregations, pinnedPubkeySet]);
  const list = useInfiniteScroll({
    items: others,
    showCount: AGGREGATION_SHOW_STEP,
    // Scrolling only uncovers rows that are already in memory. Older events come through
    // useWindow, so there is nothing to fetch here.
    onLoadMore: async () => false,
  });

  function handleOpen({ pubkey, events: ofUser }: UserAggregation) {
    userAggregationService.markAsViewed(feedId, pubkey);
    setNewPubkeys((pubkeys) => new Set([...pubkeys].filter((other) => other !== pubkey)));
    // One plain note opens directly. A single repost, or two notes and more, opens the person's
    // page for this feed.
    const [only, second] = ofUser;
    push(only && !second && !isRepostEvent(only) ? toNote(only) : toUserAggregation(feedId, pubkey));
  }
  function handleShowNew() {
    const pubkeys = newEvents.map(({ pubkey }) => pubkey);
    // Replaces the earlier marks instead of adding to them, so only the latest batch stands out.
    setNewPubkeys(new Set(pubkeys));
    timeline.showNewEvents();
    // Pinned rows are at the top, so one new note from a pinned person is reason to go there.
    // Otherwise the view moves to where the other people begin, after a short wait that gives
    // React time to draw the new rows.
    if (pubkeys.some((pubkey) => pinnedPubkeySet.has(pubkey))) scrollToTop("smooth");
    else setTimeout(() => othersAnchor.current?.scrollIntoView({ behavior: "smooth", block: "start" }), 20);
  }
  function handleEarlier() {
    // The new start makes useWindow fill the added day. The row count goes back to the first 20,
    // as the grouping may change with the older notes.
    setSince(since - DAY);
    list.setShowCount(AGGREGATION_SHOW_STEP);
  }
  const drawRow = (aggregation: UserAggregation) => (
    <ListEntry key={aggregation.pubkey} name={aggregation.pubkey}>
      <UserAggregationItem
        feedId={feedId}
        aggregation={aggregation}
        isNew={newPubkeys.has(aggregation.pubkey)}
        onClick={() => handleOpen(aggregation)}
      />
    </ListEntry>
  );
  // The lingering value also keeps the button for earlier notes disabled, so it doesn't flicker
  // between two pages either.
  const isBarShown = useLingering(isLoading);
  // Right after opening, 86,400 seconds divided by a day gives 1, shown as the last 24 hours; one
  // step earlier gives 2. Rounding down keeps the label while the list stays open for some hours.
  const dayCount = Math.floor((nowInSeconds() - since) / DAY);
  // Algorithmic relays are never asked for older pages, so the button stays disabled for them.
  const hasMore = !reachedEnd && !areAlgoRelays;
  return (
    <>
      {isBarShown && <LoadingBar className="feed-bar" />}
      <div className="aggregations-head">
        <span>
          {dayCount <= 1 ? t("Last 24 hours") : t("Last {{count}} days", { count: dayCount })} ·{" "}
          {shownEvents.length} {t("notes")}
        </span>
        <Button variant="ghost" size="sm" disabled={isBarShown || !hasMore} onClick={handleEarlier}>
          {isBarShown && <RefreshCw className="aggregations-busy" aria-hidden />}
          {t("Load earlier")}
        </Button>
      </div>
      {pinned.map(drawRow)}
      <div ref={othersAnchor} className="feed-anchor" />
      {list.visibleItems.map(drawRow)}
      <div ref={list.bottomRef} />
      {state.needsLogin && aggregations.length === 0 ? (
        <LoginWanted subRequests={props.subRequests} reload={reload} />
      ) : isLoading || isWorking || list.visibleItems.length < others.length ? (
        <UserAggregationItemSkeleton />
      ) : (
        <div className="feed-end">
          {hasFailed ? (
            <p role="alert">{t("Try again later or check your connection")}</p>
          ) : aggregations.length > 0 ? (
            <p>{t("no more notes")}</p>
          ) : (
            <>
              <h2>{t("No notes found")}</h2>
              {!areAllHeard && <p>{t("Try again later or check your connection")}</p>}
              <Button onClick={reload}>{t("Reload")}</Button>
            </>
          )}
        </div>
      )}
      <div className="feed-spacer" />
      <NewNotesButton newEvents={shownNewEvents} onClick={handleShowNew} />
    </>
  );
}

/** All notes of the feed from a moment on. New ones wait until they are asked for. */
function useWindow(
  props: Pick<
    UserAggregationListProps,
    "subRequests" | "showKinds" | "areAlgoRelays" | "showRelayCloseReason" | "isPubkeyFeed"
  >,
  since: number,
) {
  const { subRequests, showKinds, areAlgoRelays, showRelayCloseReason, isPubkeyFeed } = props;
  const { timeline, state } = useFeedTimeline(
    {
      subRequests,
      showKinds,
      limit: AGGREGATION_LIMIT,
      areAlgoRelays,
      storedFilter: isPubkeyFeed ? { since } : undefined,
    },
    { chooseDirect: () => [], showRelayCloseReason },
  );
  // Progress of fillWindow, separate from the timeline's own loading; the list counts as loading
  // while either is at work.
  const [filling, setFilling] = useState<FillState>("idle");
  const { loading, timelineKey, gapCount } = state;
  const isEmpty = state.events.length === 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them may leave something to load
  useEffect(() => {
    // The state then stays idle, and isLoading follows the timeline alone.
    if (areAlgoRelays) return;
    // Each run has its own signal. The cleanup aborts it before the next run starts, so a fill for
    // an old window is told to stop when the reader goes back another day.
    const ended = new AbortController();
    void fillWindow(timeline, since, ended.signal, setFilling);
    return () => ended.abort();
  }, [timeline, since, areAlgoRelays, loading, timelineKey, gapCount, isEmpty]);
  return {
    timeline,
    state,
    isLoading: loading || filling === "loading",
    hasFailed: filling === "failed",
  };
}

/**
 * Pages that follow each other within a second look like one uninterrupted load.
 */
const LINGER_MS = 1000;

/** True a little longer, so that a bar doesn't flicker between two pages. */
function useLingering(isOn: boolean): boolean {
  const [isShown, setIsShown] = useState(isOn);
  // Set while drawing, not in an effect, so the bar appears without a frame in between. The check
  // of isShown keeps this from repeating endlessly.
  if (isOn && !isShown) setIsShown(true);
  useEffect(() => {
    // Only the change to off starts a timer. If loading resumes after 400 ms, the cleanup has
    // cancelled it and the bar stays; a later pause gets a full second again.
    if (isOn) return;
    const timer = setTimeout(() => setIsShown(false), LINGER_MS);
    return () => clearTimeout(timer);
  }, [isOn]);
  return isShown;
}
