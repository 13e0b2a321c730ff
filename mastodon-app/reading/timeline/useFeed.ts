import type { RefObject } from "preact";
import { useEffect, useLayoutEffect, useRef, useState } from "preact/hooks";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { saveStatus } from "../../core/state/statuses.ts";
import { noteFirstPosts } from "../../core/util/firstPosts.ts";
import { HistoryMemory } from "../lists/HistoryMemory.ts";
import { useHistoryKey } from "../lists/useHistoryKey.ts";
import { createFeed, type Feed, pickSource } from "./feed.ts";
import { getEntryKey, isGroup, listPosts, type TimelineEntry } from "./grouping.ts";
import type { TimelineProps } from "./Timeline.tsx";
import { noteRows, type RowsValue, type SeenRows } from "./TimelineRow.tsx";
import { useScrollRest } from "./useScrollRest.ts";
import { useUnbarredEntries } from "./useUnbarredEntries.ts";

interface Kept {
  feed: Feed;
  refresh: unknown;
  /** The `filtersChangedAt` of the filters that its posts were judged by, if any */
  filters: number | undefined;
  scrollTop: number;
  /** How much of the column stood above the list */
  listTop: number;
  seen: SeenRows;
}

interface FeedPlace {
  instance: string;
  /** When the user's filters last changed, where the list heeds them */
  filters: number | undefined;
  /** What scrolls */
  container: RefObject<HTMLDivElement>;
}

const memory = new HistoryMemory<Kept>();

function getListTop(column: HTMLElement): number {
  const list = column.querySelector(".timeline") ?? column;
  return column.scrollTop + list.getBoundingClientRect().top - column.getBoundingClientRect().top;
}

/**
 * What stands above the list may not be whole yet, or by now be another. Whoever reads in the list stays there, in browsers
 * that hold their place while the rest comes.
 */
function findScrollTop(column: HTMLElement, { scrollTop, listTop }: Kept): number {
  const isHeld = scrollTop > listTop && CSS.supports("overflow-anchor", "auto");
  return isHeld ? scrollTop + getListTop(column) - listTop : scrollTop;
}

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

/** The posts of a timeline. Back finds them, and the place that the reader had come to. */
export function useFeed(props: TimelineProps, { instance, filters, container }: FeedPlace) {
  const { refresh, filterContext, errorText } = props;
  const newest = useRef({ props, filters });
  newest.current = { props, filters };
  const getPlace = useHistoryKey();

  const [kept] = useState(() => {
    const found = memory.get(getPlace());
    return found?.refresh === refresh && found?.filters === filters ? found : undefined;
  });
  // What was kept goes on where its pages had ended.
  const [feed] = useState(() => kept?.feed ?? createFeed(pickSource(props), instance));
  feed.newest = pickSource(props);
  const { list } = feed;
  const [state, setState] = useState(list.getState);
  // Before the first load begins: what is there already is drawn in the first frame.
  useLayoutEffect(() => list.subscribe(() => setState(list.getState())), []);
  // A profile shows its posts also to whoever has muted it.
  const entries = useUnbarredEntries(state.entries, Boolean(filterContext));
  const [rows] = useState<RowsValue>(() => ({
    root: container,
    seen: kept?.seen ?? new Map(),
    opening: kept && listOpeningRows(entries, kept),
  }));

  const isLoaded = state.phase === "default" || state.phase === "error" || entries.length > 0;
  useEffect(() => {
    if (isLoaded) noteFirstPosts();
  }, [isLoaded]);

  const loadedAt = useRef(0);
  /** Resolves to whether the list was loaded anew. */
  async function reload(): Promise<boolean> {
    const isDone = await list.load(true);
    if (isDone) loadedAt.current = Date.now();
    else if (list.state.phase === "error" && list.state.entries.length === 0 && errorText) {
      showToastNotice(errorText);
    }
    return isDone;
  }

  useLayoutEffect(() => {
    if (!kept) return;
    // Posts that nobody looked at may have been dropped meanwhile.
    for (const post of listPosts(list.state.entries)) {
      saveStatus(post, instance, { override: false, sync: true, skipThreading: true, skipUnfurling: true });
    }
    const column = container.current;
    column?.scrollTo({ top: findScrollTop(column, kept), behavior: "instant" });
    // The network may have come back while nobody listened for it here.
    if (list.state.phase === "error" && !list.isReload) void list.load();
  }, []);

  const isFirstRun = useRef(true);
  useLayoutEffect(() => {
    const isMount = isFirstRun.current;
    isFirstRun.current = false;
    if (isMount && kept) return;
    if (!isMount && newest.current.props.clearWhenRefresh) list.clear();
    void reload();
  }, [refresh, filters]);

  const scrollTop = useRef(kept?.scrollTop ?? 0);
  useScrollRest(container, (element) => {
    scrollTop.current = element.scrollTop;
  });
  useEffect(
    () => () => {
      const column = container.current;
      if (list.state.entries.length === 0 || !column) return;
      noteRows(column, rows.seen);
      const { props, filters } = newest.current;
      memory.set(getPlace(), {
        feed,
        refresh: props.refresh,
        filters,
        scrollTop: scrollTop.current,
        listTop: getListTop(column),
        seen: rows.seen,
      });
    },
    [],
  );

  return { feed, state, entries, rows, reload, loadedAt, startTop: kept?.scrollTop };
}
