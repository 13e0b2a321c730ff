import type { ComponentChildren } from "preact";
import { memo } from "preact/compat";
import { useContext, useEffect, useMemo, useRef, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { clientApi } from "../../core/api/clients.ts";
import { isPixelfed } from "../../core/api/instance.ts";
import { FilterContext, type FilterPlace } from "../../core/content/filters.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { isTyping } from "../../core/kit/isTyping.ts";
import { LongWait } from "../../core/kit/LongWait.tsx";
import { SharesFrames, useDrawnCount } from "../../core/kit/view/useDrawnCount.ts";
import { states } from "../../core/state/states.ts";
import { FailedLoad } from "../lists/FailedLoad.tsx";
import { FailedReload } from "../lists/FailedReload.tsx";
import { MoreButton } from "../lists/MoreButton.tsx";
import type { FetchedPage, PagedListState } from "../lists/PagedList.ts";
import { DeckHead, type DeckHeadProps } from "./DeckHead.tsx";
import type { TimelineEntry } from "./grouping.ts";
import { isDeckOrSheetOpen } from "./isDeckOrSheetOpen.ts";
import { ItemNavigation } from "./lateParts.ts";
import { getRowKey, RowBlocks } from "./RowBlocks.ts";
import { SkeletonPictures, SkeletonRows } from "./SkeletonRows.tsx";
import { useHeldPlace } from "./scrollAnchor.ts";
import { scrollToTop } from "./scrollToTop.ts";
import { TimelineItem } from "./TimelineItem.tsx";
import { RowsContext } from "./TimelineRow.tsx";
import { useFeed } from "./useFeed.ts";
import { CHECK_INTERVAL_MS, type NewsOccasion, useNews } from "./useNews.ts";
import { useScrollDirection } from "./useScrollDirection.ts";
import "./Timeline.css";

const TOP_PX = 16;
/** So many posts are drawn within a frame on a phone some years old. */
const STEP = 4;
/** The first frame shows fewer, and so comes sooner. */
const FIRST = 2;
const HEADER_BACK_MS = 250;
/** As many as a screen has room for */
const PICTURES = 12;

export interface TimelineProps {
  title?: string;
  titleComponent?: ComponentChildren;
  id?: string;
  instance?: string;
  emptyText?: string;
  errorText?: string;
  /** The posts belong to one thing that may be gone, such as a list. Others are missing only where a server has no such page. */
  belongsToOne?: boolean;
  useItemID?: boolean;
  /** Leaves out boosts of posts that the user has got already. */
  dedupeBoosts?: boolean;
  boostsCarousel?: boolean;
  fetchItems: (isFirst: boolean) => Promise<FetchedPage<TimelineEntry> | undefined>;
  /** Whether there are posts above the newest one */
  checkForUpdates?: () => Promise<boolean>;
  checkForUpdatesInterval?: number;
  /** Nobody but the user writes here, so it looks for news when they have. */
  isOwn?: boolean;
  headerStart?: DeckHeadProps["start"];
  headerEnd?: ComponentChildren;
  timelineStart?: ComponentChildren;
  /** Stands behind the last post, or below the word that there are none. */
  endNote?: ComponentChildren;
  /** Each change loads the list anew. */
  refresh?: unknown;
  filterContext?: FilterPlace;
  showFollowedTags?: boolean;
  showReplyParent?: boolean;
  clearWhenRefresh?: boolean;
  /** What kind of list it is, for its style */
  view?: "link-mentions" | "media";
}

/** The one list that all pages of posts are made of. */
export function Timeline(props: TimelineProps) {
  const { title, id, filterContext, checkForUpdates } = props;
  const { instance } = clientApi({ instance: props.instance });
  const { settings, filtersChangedAt } = useSnapshot(states);
  const [mediaFirst] = useState(isPixelfed);
  const container = useRef<HTMLDivElement>(null);
  const filters = filterContext && filtersChangedAt;
  const { feed, state, entries, rows, loadedAt, startTop, ...loads } = useFeed(props, {
    instance,
    filters,
    container,
  });
  const { list } = feed;
  const isLoading = state.phase === "loading";
  const shownCount = useRef(0);
  shownCount.current = entries.length;
  const [hasNew, setHasNew] = useState(false);
  const [isHeaderHidden, setHeaderHidden] = useState(false);
  const isNearStart = useRef(false);

  async function reload(): Promise<boolean> {
    const isDone = await loads.reload();
    if (isDone) setHasNew(false);
    return isDone;
  }

  /** Whoever reads further down, or in a thread, keeps their place. */
  const isAtTop = () => (container.current?.scrollTop ?? 0) < TOP_PX && !isDeckOrSheetOpen();

  /** Nobody reads in an empty list: what comes is shown at once. */
  const isEmpty = () => shownCount.current === 0 && list.state.phase !== "loading";

  async function isBehind(): Promise<boolean> {
    const since = loadedAt.current;
    const isThere = await feed.sources.current.checkForUpdates?.().catch(() => false);
    // A reload that was quicker shows them already.
    return Boolean(isThere) && loadedAt.current === since;
  }

  async function look(occasion: NewsOccasion): Promise<boolean> {
    const isSent = occasion === "sent";
    const isIdle = globalThis.__IDLE__ || occasion === "return";
    // Without a check, as for the user's own posts, only a reload can tell.
    const isUnasked = isSent
      ? !checkForUpdates && isEmpty()
      : states.settings.autoRefresh && isIdle && isAtTop();
    if (!isUnasked && !(await isBehind())) return false;
    const isForNow = isUnasked || isEmpty() || (isSent && isAtTop());
    if (isForNow && (await reload())) return true;
    // What could not be loaded is announced: the check may tell of it only once.
    if (!isUnasked && (!isForNow || list.state.phase === "error")) setHasNew(true);
    return !isUnasked;
  }

  /** The network is back, or the user has pressed. Whoever reads further down keeps their place. */
  async function retryReload(isPressed: boolean) {
    if (isPressed || isAtTop()) await reload();
    else if (await isBehind()) setHasNew(true);
  }

  useNews({
    look,
    isPaused: !checkForUpdates || props.isOwn || hasNew,
    intervalMs: props.checkForUpdatesInterval,
    isFarDown: () => !isNearStart.current,
  });

  useScrollDirection(
    container,
    ({ scrollDirection, nearReachStart, reachStart }) => {
      setHeaderHidden(settings.autoHideBars && scrollDirection === "end" && !nearReachStart);
      isNearStart.current = nearReachStart;
      // Whoever has just seen the newest posts keeps the older ones.
      if (reachStart && (hasNew || Date.now() - loadedAt.current > CHECK_INTERVAL_MS)) void reload();
    },
    startTop,
  );

  useHeldPlace(container, entries);

  const hasButton = hasNew && !isLoading;
  function showNewest() {
    if (hasButton) void reload();
    scrollToTop(container.current);
  }

  return (
    <RowsContext.Provider value={rows}>
      <FilterContext.Provider value={filterContext}>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: a column listens for its own letters */}
        <div
          ref={container}
          id={id && `${id}-page`}
          class={`deck-container${mediaFirst ? " deck-container-media-first" : ""}`}
          tabIndex={-1}
          onClick={({ target }) => {
            if (isHeaderHidden && target instanceof Element && target.closest(".timeline-row"))
              setTimeout(() => setHeaderHidden(false), HEADER_BACK_MS);
          }}
          onKeyDown={(event) => {
            const { key, metaKey, ctrlKey, altKey } = event;
            if (key === "." && !metaKey && !ctrlKey && !altKey && !isTyping(event)) showNewest();
          }}
        >
          <ItemNavigation listRef={container} />
          <div class="timeline-deck deck">
            <DeckHead
              title={title ? (props.titleComponent ?? <h1 dir="auto">{title}</h1>) : undefined}
              start={props.headerStart}
              end={props.headerEnd}
              isLoading={isLoading}
              isHidden={isHeaderHidden}
              onPress={() => scrollToTop(container.current)}
              onDoublePress={() => void reload()}
            >
              {hasButton && (
                <button type="button" class="btn primary updates-button" onClick={showNewest}>
                  <Icon icon="arrow-up" /> {t("New posts")}
                </button>
              )}
            </DeckHead>
            {props.timelineStart && <div class="timeline-start">{props.timelineStart}</div>}
            <TimelineEntries
              {...props}
              {...{ instance, mediaFirst, state, entries }}
              // A failed reload changes nothing for whoever reads: the list can go on.
              hasFailedReload={state.phase === "error" && list.isReload}
              root={container.current}
              onMore={() => void list.load()}
              onReload={() => void reload()}
              onRetryReload={(event) => void retryReload(Boolean(event))}
            />
            {state.phase === "default" && !state.hasMore && props.endNote}
          </div>
        </div>
      </FilterContext.Provider>
    </RowsContext.Provider>
  );
}

interface TimelineEntriesProps extends TimelineProps {
  instance: string;
  mediaFirst: boolean;
  state: PagedListState<TimelineEntry>;
  /** Those of `state` that the user wants to see */
  entries: readonly TimelineEntry[];
  hasFailedReload: boolean;
  /** What scrolls */
  root: HTMLElement | null;
  onMore: () => void;
  onReload: () => void;
  onRetryReload: (event?: MouseEvent) => void;
}

type TimelineBlockProps = Pick<TimelineEntriesProps, "entries" | "instance" | "mediaFirst"> & TimelineProps;

/** Drawn anew only for other entries: they follow their posts by themselves. */
const TimelineBlock = memo(
  ({ entries, view, ...props }: TimelineBlockProps) => (
    <ul class={`timeline${view ? ` timeline-${view}` : ""}`}>
      {entries.map((entry) => (
        <TimelineItem
          key={getRowKey(entry)}
          status={entry}
          instance={props.instance}
          useItemID={props.useItemID}
          filterContext={props.filterContext}
          showFollowedTags={props.showFollowedTags}
          showReplyParent={props.showReplyParent}
          view={view}
          mediaFirst={props.mediaFirst}
        />
      ))}
    </ul>
  ),
  (before, after) =>
    before.instance === after.instance &&
    before.entries.length === after.entries.length &&
    before.entries.every((entry, index) => entry === after.entries[index]),
);

const describeLack = (instance: string): string =>
  instance === clientApi().instance ? t("Your server can't do this.") : "";

/** The posts that have come, and what is said before, behind or in place of them */
function TimelineEntries(props: TimelineEntriesProps) {
  const { state, entries, view, root, onMore } = props;
  const { phase, hasMore } = state;
  const sharesFrames = useContext(SharesFrames);
  const drawnCount = useDrawnCount(entries.length, STEP, entries.length || (sharesFrames ? 0 : FIRST));
  const [rowBlocks] = useState(() => new RowBlocks());
  const blocks = useMemo(() => {
    const drawn = entries.slice(0, drawnCount);
    // Pictures fill the width, so their rows can't end with a block.
    return view === "media" ? [{ id: 0, entries: drawn }] : rowBlocks.arrange(drawn);
  }, [entries, drawnCount, view]);
  const [hasWaited, setHasWaited] = useState(false);
  useEffect(() => setHasWaited(true), []);

  const isSettled = phase === "default" || (props.hasFailedReload && entries.length > 0);
  const more = <MoreButton onWanted={onMore} root={root} isPaused={state.isPaused} />;
  const failure = phase === "error" && !isSettled && (
    <FailedLoad
      text={props.errorText}
      error={state.error}
      missingText={props.belongsToOne ? undefined : describeLack(props.instance)}
      onRetry={entries.length > 0 ? onMore : props.onReload}
    />
  );

  if (drawnCount === 0) {
    if (failure) return failure;
    // Further pages may hold posts of others than those who were muted or blocked.
    if (phase === "default" && entries.length === 0)
      return hasMore ? more : <p class="state">{props.emptyText}</p>;
    if (view === "media") {
      return (
        <>
          <ul class="timeline timeline-media">{hasWaited && <SkeletonPictures count={PICTURES} />}</ul>
          <LongWait />
        </>
      );
    }
    return <ul class="timeline">{hasWaited && <SkeletonRows count={5} />}</ul>;
  }
  return (
    <>
      {state.isOutdated && <FailedReload text={props.errorText} onRetry={props.onRetryReload} />}
      {blocks.map(({ id, entries: shown }) => (
        <TimelineBlock key={id} {...props} entries={shown} />
      ))}
      {phase === "loading" && hasMore && view !== "media" && (
        <ul class="timeline">
          <SkeletonRows count={2} />
        </ul>
      )}
      {isSettled && hasMore && drawnCount === entries.length && more}
      {isSettled && !hasMore && <p class="ui-state insignificant">{t("The end.")}</p>}
      {failure}
    </>
  );
}
