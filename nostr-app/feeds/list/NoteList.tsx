import type { NostrEvent } from "nostr-tools/core";
import { type Ref, type RefObject, useCallback, useEffect, useLayoutEffect, useRef } from "react";
import { NoteCardSkeleton } from "../../notes/cards/NoteCardSkeleton.tsx";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { SubRequest } from "../../services/client/relayChoice.ts";
import { mergeTwoTimelines } from "../../services/client/timelines/mergeTimelines.ts";
import { countItemsSince } from "../../services/events/eventOrder.ts";
import { announceFirstNotes } from "../../services/util/firstNotes.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { LoadingBar } from "../../ui/LoadingBar.tsx";
import { markListMoved } from "../../ui/lists/listMovement.ts";
import { PullToRefresh } from "../../ui/lists/PullToRefresh.tsx";
import { useInfiniteScroll } from "../../ui/lists/useInfiniteScroll.ts";
import { isTopInView, listenTopInView, useKeepShown } from "../../ui/lists/useKeepShown.ts";
import { chooseDirectArrivals } from "./chooseDirectArrivals.ts";
import { LoginWanted } from "./LoginWanted.tsx";
import { NewNotesButton } from "./NewNotesButton.tsx";
import { NoteRow } from "./NoteRow.tsx";
import { addStoredEvents, createItems, createNewItems, type NoteListItem } from "./noteItems.ts";
import { PinnedNoteRow } from "./PinnedNoteRow.tsx";
import { type FeedListHandle, useFeedHandle } from "./useFeedHandle.ts";
import { useFeedTimeline } from "./useFeedTimeline.ts";
import { type NoteFilter, useNoteRules } from "./useNoteRules.ts";
import { useWorkedOut } from "./useWorkedOut.ts";
import "./feedList.css";

/** Events per subscription, and per page of older ones. */
const NOTE_LIST_LIMIT = 200;
const ALGO_RELAY_LIMIT = 500;
/** Notes shown at first, and added at each step of the reader. */
const NOTE_LIST_SHOW_COUNT = 10;
const STORED_NOTES = { limit: NOTE_LIST_LIMIT };

const NO_ITEMS: NoteListItem[] = [];
const NO_EVENTS: NostrEvent[] = [];
const getItemEvent = ({ event }: NoteListItem) => event;
const getItemKey = ({ key }: NoteListItem) => key;

export interface NoteListProps extends NoteFilter {
  ref?: Ref<FeedListHandle> | undefined;
  /** Where and what to ask. Without any the list waits for them. */
  subRequests: SubRequest[];
  /** Asked for where a request names no kinds. */
  showKinds?: number[] | undefined;
  /** Notes of this feed that are known already, the newest first. */
  firstNotes?: NostrEvent[] | undefined;
  /** Says so when a relay refuses to answer. */
  showRelayCloseReason?: boolean;
  /** What comes while somebody reads joins the list at once. */
  showNewNotesDirectly?: boolean;
  /** All authors are known: what the device has of them shows first, and what comes is kept. */
  isPubkeyFeed?: boolean;
  onFilteredCountChange?: ((count: number) => void) | undefined;
  /** What a refresh does besides loading the list anew. */
  onRefresh?: (() => void) | undefined;
}

/** The notes of a feed, newest first. What comes while somebody reads further down waits until it is asked for. */
export function NoteList({ ref, ...props }: NoteListProps) {
  const anchor = useRef<HTMLDivElement>(null);
  const { feedKey, pull, ...actions } = useFeedHandle(ref, anchor, props);
  return (
    <div className="note-list">
      <div ref={anchor} className="feed-anchor" />
      <PullToRefresh onRefresh={pull}>
        <Feed key={feedKey} {...props} {...actions} anchor={anchor} />
      </PullToRefresh>
    </div>
  );
}

interface FeedProps
  extends Omit<NoteListProps, "ref">,
    Pick<ReturnType<typeof useFeedHandle>, "scrollToTop" | "reload" | "allowLogins"> {
  anchor: RefObject<Element | null>;
}

/** One feed from its first question on. Another feed, and the same one loaded anew, is another component. */
function Feed({ anchor, scrollToTop, reload, allowLogins, ...props }: FeedProps) {
  const {
    subRequests,
    showKinds,
    pinnedEventIds = [],
    filterMutedNotes = true,
    areAlgoRelays = false,
  } = props;
  const { showRelayCloseReason, showNewNotesDirectly = false, isPubkeyFeed = false } = props;
  const t = useMessages();
  const rules = useNoteRules(props);

  const { timeline, state } = useFeedTimeline(
    {
      subRequests,
      showKinds,
      firstNotes: props.firstNotes,
      limit: areAlgoRelays ? ALGO_RELAY_LIMIT : NOTE_LIST_LIMIT,
      areAlgoRelays,
      storedFilter: isPubkeyFeed ? STORED_NOTES : undefined,
    },
    {
      chooseDirect: (arrivals, events) =>
        showNewNotesDirectly || isTopInView(anchor.current)
          ? arrivals
          : chooseDirectArrivals(arrivals, { events, items, areAlgoRelays }),
      isReadingBelow(olderThan = Number.POSITIVE_INFINITY) {
        const last = list.visibleItems.at(-1);
        return !isTopInView(anchor.current) && last !== undefined && last.event.created_at < olderThan;
      },
      showRelayCloseReason,
    },
  );
  const { events, storedEvents, newEvents, loading, areAllHeard, restsOnStored, reachedEnd, gapCount } =
    state;

  const workOutItems = useCallback(
    () =>
      createItems(
        restsOnStored ? mergeTwoTimelines(events, storedEvents) : addStoredEvents(events, storedEvents),
        rules,
      ),
    [events, storedEvents, restsOnStored, rules],
  );
  const { value: items, isWorking: filtering } = useWorkedOut(workOutItems, NO_ITEMS);
  const workOutNewItems = useCallback(() => createNewItems(newEvents, rules), [newEvents, rules]);
  const { value: newItems } = useWorkedOut(workOutNewItems, NO_EVENTS);

  const firstKey = items[0]?.key;
  useLayoutEffect(() => {
    const list = anchor.current?.parentElement;
    if (firstKey !== undefined && list) markListMoved(list);
  }, [firstKey, anchor]);

  const { onFilteredCountChange } = props;
  useEffect(() => onFilteredCountChange?.(items.length), [items.length, onFilteredCountChange]);

  // What is older than the oldest loaded note waits for the pages between, unless somebody may be reading it already.
  const itemCount =
    areAlgoRelays || reachedEnd || restsOnStored
      ? items.length
      : countItemsSince(items, events.at(-1)?.created_at, getItemEvent);
  const list = useInfiniteScroll({
    items,
    itemCount,
    showCount: NOTE_LIST_SHOW_COUNT,
    initialLoading: loading || filtering,
    onLoadMore: timeline.loadMore,
  });
  useKeepShown(anchor, items, list, getItemKey);
  const { setHasMore } = list;
  useEffect(() => {
    if (gapCount > 0) setHasMore(true);
  }, [gapCount, setHasMore]);

  // Whoever was further down when relays had answered would come to the gap on the way back.
  useEffect(() => listenTopInView(anchor.current, timeline.closeGap), [anchor, timeline]);

  function handleShowNew() {
    timeline.showNewEvents();
    scrollToTop("smooth");
  }
  function handleRetry() {
    // A relay that has refused sends nothing new either, until it is asked anew.
    if (items.length === 0) return reload();
    allowLogins();
    void list.retryLoadMore();
  }
  const isBusy = loading || filtering || list.shouldShowLoadingIndicator;
  const isAnswered = items.length > 0 || !isBusy;
  // After a change of account it holds what the one before has read, and the relay sends nothing more.
  const isOneRelay = new Set(subRequests.flatMap(({ urls }) => urls)).size === 1;
  useEffect(() => {
    if (isAnswered) announceFirstNotes();
  }, [isAnswered]);
  return (
    <>
      {loading && list.shouldShowLoadingIndicator && <LoadingBar className="feed-bar" />}
      {pinnedEventIds.map((id) => (
        <PinnedNoteRow key={id} eventId={id} filterMutedNotes={filterMutedNotes} />
      ))}
      {list.visibleItems.map(({ key, event, reposters }) => (
        <NoteRow key={key} event={event} reposters={reposters} filterMutedNotes={filterMutedNotes} />
      ))}
      <div ref={list.bottomRef} />
      {state.needsLogin && (items.length === 0 || isOneRelay) ? (
        <LoginWanted subRequests={subRequests} reload={reload} />
      ) : isBusy ? (
        <NoteCardSkeleton />
      ) : (
        <div className="feed-end">
          {list.failed ? (
            <p role="alert">{t("Try again later or check your connection")}</p>
          ) : events.length > 0 ? (
            <p>{t("no more notes")}</p>
          ) : (
            <>
              <h2>{t("No notes found")}</h2>
              {!areAllHeard && <p>{t("Try again later or check your connection")}</p>}
              <Button onClick={reload}>{t("Reload")}</Button>
            </>
          )}
          {(list.failed || events.length > 0) && !areAlgoRelays && (
            <Button variant="outline" onClick={handleRetry}>
              {t("Try loading more")}
            </Button>
          )}
        </div>
      )}
      <div className="feed-spacer" />
      <NewNotesButton newEvents={newItems} onClick={handleShowNew} />
    </>
  );
}
