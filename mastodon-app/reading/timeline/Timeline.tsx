import type { ComponentChildren } from "preact";
import { useContext, useEffect, useLayoutEffect, useRef, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { clientApi } from "../../core/api/clients.ts";
import { isPixelfed } from "../../core/api/instance.ts";
import { FilterContext, type FilterPlace, filterStatuses } from "../../core/content/filters.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { isTyping } from "../../core/kit/isTyping.ts";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { SharesFrames, useDrawnCount } from "../../core/kit/view/useDrawnCount.ts";
import { usePageVisibility } from "../../core/start/usePageVisibility.ts";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { saveStatus } from "../../core/state/statuses.ts";
import { noteFirstPosts } from "../../core/util/firstPosts.ts";
import { FailedLoad } from "../lists/FailedLoad.tsx";
import { HistoryMemory } from "../lists/HistoryMemory.ts";
import { MoreButton } from "../lists/MoreButton.tsx";
import { type FetchedPage, PagedList } from "../lists/PagedList.ts";
import { Restartable } from "../lists/Restartable.ts";
import { useHistoryKey } from "../lists/useHistoryKey.ts";
import { StatusView } from "../post/StatusView.tsx";
import { DeckHead, type DeckHeadProps } from "./DeckHead.tsx";
import { dedupeBoosts } from "./dedupeBoosts.ts";
import {
  getEntryKey,
  groupBoosts,
  groupContext,
  isGroup,
  listPosts,
  type TimelineEntry,
} from "./grouping.ts";
import { isDeckOrSheetOpen } from "./isDeckOrSheetOpen.ts";
import { ItemNavigation } from "./lateParts.ts";
import { useHeldPlace } from "./scrollAnchor.ts";
import { TimelineItem } from "./TimelineItem.tsx";
import { noteRows, RowsContext, type RowsValue, type SeenRows } from "./TimelineRow.tsx";
import { useScrollDirection } from "./useScrollDirection.ts";
import { useSentPosts } from "./useSentPosts.ts";
import { useUnbarredEntries } from "./useUnbarredEntries.ts";
import "./Timeline.css";

const CHECK_INTERVAL_MS = 15_000;
const AWAY_MS = 3000;
const TOP_PX = 16;
/** So many posts are drawn within a frame on a phone some years old. */
const STEP = 4;
/** The first frame shows fewer, and so comes sooner. */
const FIRST = 2;
const HEADER_BACK_MS = 250;
const SCROLL_PAUSE_MS = 100;

export interface TimelineProps {
  title?: string;
  titleComponent?: ComponentChildren;
  id?: string;
  instance?: string;
  emptyText?: string;
  errorText?: string;
  useItemID?: boolean;
  /** Leaves out boosts of posts that the user has got already. */
  dedupeBoosts?: boolean;
  boostsCarousel?: boolean;
  fetchItems: (isFirst: boolean) => Promise<FetchedPage<TimelineEntry> | undefined>;
  /** Whether there are posts above the newest one */
  checkForUpdates?: () => Promise<boolean>;
  checkForUpdatesInterval?: number;
  headerStart?: DeckHeadProps["start"];
  headerEnd?: ComponentChildren;
  timelineStart?: ComponentChildren;
  /** Each change loads the list anew. */
  refresh?: unknown;
  filterContext?: FilterPlace;
  showFollowedTags?: boolean;
  showReplyParent?: boolean;
  clearWhenRefresh?: boolean;
  /** What kind of list it is, for its style */
  view?: "link-mentions" | "media";
}

/** Where posts come from and how they are arranged: all that a list needs of its page */
type Source = Pick<
  TimelineProps,
  "fetchItems" | "checkForUpdates" | "dedupeBoosts" | "boostsCarousel" | "filterContext" | "view"
>;

/** A list that can end its load, or repeat a failed one, also after its page has gone. It holds nothing else of that. */
interface Feed {
  list: PagedList<TimelineEntry>;
  /** The current one knows which posts have come. */
  sources: Restartable<Source>;
  /** What the next reload takes */
  newest: Source;
}

interface Kept {
  feed: Feed;
  refresh: unknown;
  /** The `filtersChangedAt` of the filters that its posts were judged by, if any */
  filters: number | undefined;
  scrollTop: number;
  seen: SeenRows;
}

const memory = new HistoryMemory<Kept>();

const scrollToTop = (element: HTMLElement | null) => element?.scrollTo({ top: 0, behavior: "smooth" });

/** The rows that were in view when the list was left, with some before and behind them */
function listOpeningRows(entries: readonly TimelineEntry[], { scrollTop, seen }: Kept): ReadonlySet<string> {
  const margin = innerHeight * 2;
  const opening = new Set<string>();
  let top = 0;
  for (const entry of entries) {
    const keys = isGroup(entry)
      ? [getEntryKey(entry), ...entry.items.map(({ id }) => id)]
      : [getEntryKey(entry)];
    const known = keys.map((key) => seen.get(key)?.height ?? 0);
    const bottom = top + known.reduce((sum, height) => sum + height, 0);
    const isNear = bottom > scrollTop - margin && top < scrollTop + margin;
    for (const [index, key] of keys.entries()) if (isNear || !known[index]) opening.add(key);
    top = bottom;
  }
  return opening;
}

function arrange(
  page: readonly TimelineEntry[],
  before: readonly TimelineEntry[],
  source: Source,
  instance: string,
): readonly TimelineEntry[] {
  // What came on top meanwhile has moved some of them on to this page. Pinned posts stand in their own place, too.
  const held = new Set(listPosts(before).flatMap(({ id, _pinned }) => (_pinned ? [] : [id])));
  const posts = page.filter((entry): entry is StoredStatus => !isGroup(entry) && !held.has(entry.id));
  const isMedia = source.view === "media";
  const pinned = page.filter((entry) => isGroup(entry) || entry._pinned);
  const others = posts.filter(({ _pinned }) => !_pinned);
  const shown = filterStatuses(
    source.dedupeBoosts ? dedupeBoosts(others, instance) : others,
    source.filterContext,
  ) as readonly StoredStatus[];
  // Pictures stand side by side, each for itself.
  if (isMedia) return [...pinned, ...shown];
  return [...pinned, ...groupContext(source.boostsCarousel ? groupBoosts(shown) : shown, instance)];
}

const pickSource = (props: TimelineProps): Source => ({
  fetchItems: props.fetchItems,
  checkForUpdates: props.checkForUpdates,
  dedupeBoosts: props.dedupeBoosts,
  boostsCarousel: props.boostsCarousel,
  filterContext: props.filterContext,
  view: props.view,
});

function createFeed(source: Source, instance: string): Feed {
  const sources = new Restartable(() => feed.newest, source);
  const list = new PagedList<TimelineEntry>({
    fetchItems: (isFirst) => sources.read(isFirst, ({ fetchItems }) => fetchItems(isFirst)),
    arrange: (page, before) => arrange(page, before, feed.newest, instance),
  });
  const feed: Feed = { list, sources, newest: source };
  return feed;
}

/** The one list that all pages of posts are made of. */
export function Timeline(props: TimelineProps) {
  const { title, id, emptyText, errorText, refresh, filterContext, checkForUpdates, headerStart } = props;
  const { instance } = clientApi({ instance: props.instance });
  const { settings, filtersChangedAt } = useSnapshot(states);
  const [mediaFirst] = useState(isPixelfed);
  const container = useRef<HTMLDivElement>(null);
  const newest = useRef(props);
  newest.current = props;
  const getPlace = useHistoryKey();
  const filters = filterContext && filtersChangedAt;
  const newestFilters = useRef(filters);
  newestFilters.current = filters;

  const [kept] = useState(() => {
    const found = memory.get(getPlace());
    return found?.refresh === refresh && found?.filters === filters ? found : undefined;
  });
  // What was kept goes on where its pages had ended.
  const [feed] = useState(() => kept?.feed ?? createFeed(pickSource(props), instance));
  feed.newest = pickSource(props);
  const { list } = feed;
  const [{ phase, error, entries: loaded, hasMore }, setState] = useState(list.getState);
  // Before the first load begins: what is there already is drawn in the first frame.
  useLayoutEffect(() => list.subscribe(() => setState(list.getState())), []);
  // A profile shows its posts also to whoever has muted it.
  const entries = useUnbarredEntries(loaded, Boolean(filterContext));
  const shownCount = useRef(0);
  shownCount.current = entries.length;
  const [rows] = useState<RowsValue>(() => ({
    root: container,
    seen: kept?.seen ?? new Map(),
    opening: kept && listOpeningRows(entries, kept),
  }));
  const sharesFrames = useContext(SharesFrames);
  const drawnCount = useDrawnCount(entries.length, STEP, entries.length || (sharesFrames ? 0 : FIRST));
  const [hasWaited, setHasWaited] = useState(false);
  useEffect(() => setHasWaited(true), []);
  const isLoaded = phase === "default" || phase === "error" || entries.length > 0;
  useEffect(() => {
    if (isLoaded) noteFirstPosts();
  }, [isLoaded]);
  const [hasNew, setHasNew] = useState(false);
  const [isHeaderHidden, setHeaderHidden] = useState(false);
  const isNearStart = useRef(false);
  const hiddenAt = useRef(0);

  const loadedAt = useRef(0);
  async function reload(isAsked = false) {
    if (await list.load(true)) {
      loadedAt.current = Date.now();
      setHasNew(false);
    } else if (list.state.phase === "error" && (isAsked || list.state.entries.length === 0) && errorText) {
      showToastNotice(errorText);
    }
  }

  /** Whoever reads further down, or in a thread, keeps their place. */
  const isAtTop = () => (container.current?.scrollTop ?? 0) < TOP_PX && !isDeckOrSheetOpen();

  async function isBehind(): Promise<boolean> {
    const since = loadedAt.current;
    const isThere = await feed.sources.current.checkForUpdates?.().catch(() => false);
    // A reload that was quicker shows them already.
    return Boolean(isThere) && loadedAt.current === since;
  }

  // A failed reload changes nothing for whoever reads: the list can go on.
  const isSettled = phase === "default" || (phase === "error" && list.isReload && entries.length > 0);

  useLayoutEffect(() => {
    if (!kept) return;
    // Posts that nobody looked at may have been dropped meanwhile.
    for (const post of listPosts(list.state.entries)) {
      saveStatus(post, instance, { override: false, sync: true, skipThreading: true, skipUnfurling: true });
    }
    container.current?.scrollTo({ top: kept.scrollTop, behavior: "instant" });
    // The network may have come back while nobody listened for it here.
    if (list.state.phase === "error" && !list.isReload) void list.load();
  }, []);

  const isFirstRun = useRef(true);
  useLayoutEffect(() => {
    const isMount = isFirstRun.current;
    isFirstRun.current = false;
    if (isMount && kept) return;
    if (!isMount && newest.current.clearWhenRefresh) list.clear();
    void reload();
  }, [refresh, filters]);

  const scrollTop = useRef(kept?.scrollTop ?? 0);
  const reading = useRef<ReturnType<typeof setTimeout>>();
  useEffect(
    () => () => {
      if (list.state.entries.length === 0) return;
      if (container.current) noteRows(container.current, rows.seen);
      if (reading.current && container.current) scrollTop.current = container.current.scrollTop;
      memory.set(getPlace(), {
        feed,
        refresh: newest.current.refresh,
        filters: newestFilters.current,
        scrollTop: scrollTop.current,
        seen: rows.seen,
      });
    },
    [],
  );

  /** Nobody reads in an empty list: what comes is shown at once. */
  const isEmpty = () => shownCount.current === 0 && list.state.phase !== "loading";

  async function lookForUpdates(isReturn = false) {
    if (states.settings.autoRefresh && (globalThis.__IDLE__ || isReturn) && isAtTop()) await reload();
    else if (!(await isBehind())) return;
    else if (isEmpty()) await reload();
    else setHasNew(true);
  }

  useEffect(() => {
    if (!checkForUpdates || hasNew) return;
    let count = 0;
    const timer = setInterval(() => {
      count++;
      // Somebody who reads further down needs no news as quickly.
      if (document.visibilityState === "visible" && (isNearStart.current || count % 2 === 0))
        void lookForUpdates();
    }, props.checkForUpdatesInterval ?? CHECK_INTERVAL_MS);
    return () => clearInterval(timer);
  }, [hasNew, Boolean(checkForUpdates), props.checkForUpdatesInterval]);

  useSentPosts(async () => {
    // Without a check, as for the user's own posts, only a reload can tell.
    const isUnknown = !checkForUpdates && isEmpty();
    if (!isUnknown && !(await isBehind())) return false;
    if (isAtTop() || isEmpty()) await reload();
    else setHasNew(true);
    return true;
  });

  usePageVisibility((isVisible) => {
    if (!isVisible) hiddenAt.current = Date.now();
    else if (Date.now() - hiddenAt.current > AWAY_MS) void lookForUpdates(true);
  });

  useScrollDirection(
    container,
    ({ scrollDirection, nearReachStart, reachStart }) => {
      setHeaderHidden(settings.autoHideBars && scrollDirection === "end" && !nearReachStart);
      isNearStart.current = nearReachStart;
      // Whoever has just seen the newest posts keeps the older ones.
      if (reachStart && (hasNew || Date.now() - loadedAt.current > CHECK_INTERVAL_MS)) void reload();
    },
    kept?.scrollTop,
  );

  useHeldPlace(container);

  const hasButton = hasNew && phase !== "loading";
  function showNewest() {
    if (hasButton) void reload(true);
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
          onScroll={({ currentTarget }) => {
            // To read it in each frame would lay the page out once more.
            clearTimeout(reading.current);
            reading.current = setTimeout(() => {
              reading.current = undefined;
              scrollTop.current = currentTarget.scrollTop;
            }, SCROLL_PAUSE_MS);
          }}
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
              title={title ? (props.titleComponent ?? <h1>{title}</h1>) : undefined}
              start={headerStart}
              end={props.headerEnd}
              isLoading={phase === "loading"}
              isHidden={isHeaderHidden}
              onPress={() => scrollToTop(container.current)}
              onDoublePress={() => void reload(true)}
            >
              {hasButton && (
                <button type="button" class="btn primary updates-button" onClick={showNewest}>
                  <Icon icon="arrow-up" /> {t("New posts")}
                </button>
              )}
            </DeckHead>
            {props.timelineStart && <div class="timeline-start">{props.timelineStart}</div>}
            {drawnCount > 0 ? (
              <>
                <ul class={`timeline${props.view ? ` timeline-${props.view}` : ""}`}>
                  {entries.slice(0, drawnCount).map((entry) => (
                    <TimelineItem
                      key={`${getEntryKey(entry)}${"_pinned" in entry && entry._pinned ? " pinned" : ""}`}
                      status={entry}
                      instance={instance}
                      useItemID={props.useItemID}
                      filterContext={filterContext}
                      showFollowedTags={props.showFollowedTags}
                      showReplyParent={props.showReplyParent}
                      view={props.view}
                      mediaFirst={mediaFirst}
                    />
                  ))}
                  {phase === "loading" && hasMore && props.view !== "media" && <SkeletonRows count={2} />}
                </ul>
                {isSettled && hasMore && drawnCount === entries.length && (
                  <MoreButton onWanted={() => void list.load()} root={container.current} />
                )}
                {isSettled && !hasMore && <p class="ui-state insignificant">{t("The end.")}</p>}
              </>
            ) : phase === "default" && entries.length === 0 ? (
              // Further pages may hold posts of others than those who were muted or blocked.
              hasMore ? (
                <MoreButton onWanted={() => void list.load()} root={container.current} />
              ) : (
                <p class="state">{emptyText}</p>
              )
            ) : (
              phase !== "error" && <ul class="timeline">{hasWaited && <SkeletonRows count={5} />}</ul>
            )}
            {phase === "error" && !isSettled && (
              <FailedLoad
                text={errorText}
                error={error}
                onRetry={() => void (entries.length > 0 ? list.load() : reload())}
              />
            )}
          </div>
        </div>
      </FilterContext.Provider>
    </RowsContext.Provider>
  );
}

const SkeletonRows = ({ count }: { count: number }) => (
  <>
    {Array.from({ length: count }, (_, index) => (
      <li key={`skeleton ${index}`} class="timeline-row">
        <StatusView skeleton />
      </li>
    ))}
  </>
);
