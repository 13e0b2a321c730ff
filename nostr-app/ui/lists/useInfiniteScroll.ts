import {
  type SetStateAction,
  useCallback,
  useDeferredValue,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { untilOnline } from "../../services/util/untilOnline.ts";

const RETRY_AFTER_MS = 30_000;
/** Notes as many as these fill most screens. */
const FIRST_ROWS = 4;
/** The longer the list, the more rows come at once: who goes back far down into one waits for all above. */
const GROWTH = 1.5;

/** `scrollMargin` does in a scrolling column what `rootMargin` does in the window. */
const NEAR_THE_VIEW = { rootMargin: "100px", scrollMargin: "100px", threshold: 0 };

interface InfiniteScrollOptions<T> {
  /** All that the owner holds, in display order. */
  items: T[];
  /** How many of them may be shown. */
  itemCount?: number;
  showAllInitially?: boolean;
  /** How many more are shown at a time. */
  showCount?: number;
  /** Puts more into `items`; false when there is nothing after them. */
  onLoadMore: () => Promise<boolean>;
  /** The owner's first load still runs. */
  initialLoading?: boolean;
  /** Milliseconds in which rows find out what they show. A list that is short until then is left so. */
  fillTime?: number;
  observerOptions?: IntersectionObserverInit;
}

/** Few rows are drawn at a time, and bit by bit, so that no press waits for them. The first ones come at once. */
function useGradualDrawing<T>(items: T[], count: number) {
  const [drawnCount, setDrawnCount] = useState(FIRST_ROWS);
  const targetCount = Math.min(count, items.length);
  const nextItems = useMemo(
    () => items.slice(0, Math.min(targetCount, drawnCount)),
    [items, targetCount, drawnCount],
  );
  const drawnItems = useDeferredValue(nextItems);
  const isNextDrawn = drawnItems === nextItems;
  const isDrawn = isNextDrawn && drawnCount >= targetCount;
  useEffect(() => {
    if (isNextDrawn && !isDrawn) setDrawnCount(Math.ceil(drawnCount * GROWTH));
  }, [isNextDrawn, isDrawn, drawnCount]);
  return { visibleItems: drawnItems.length > 0 ? drawnItems : nextItems, isDrawn, setDrawnCount };
}

/**
 * Shows a long list piece by piece and loads what follows before the end is reached, whenever the element at
 * `bottomRef`, which stands after the list, comes near the view.
 */
export function useInfiniteScroll<T>({
  items,
  itemCount = items.length,
  showAllInitially = false,
  showCount: step = 10,
  onLoadMore,
  initialLoading = false,
  fillTime = 0,
  observerOptions = NEAR_THE_VIEW,
}: InfiniteScrollOptions<T>) {
  const [hasMore, setHasMoreState] = useState(true);
  const [loading, setLoading] = useState(false);
  const [failed, setFailed] = useState(false);
  const [revealedCount, setRevealedCount] = useState(step);
  const shownCount = showAllInitially ? Number.POSITIVE_INFINITY : revealedCount;
  const bottomRef = useRef<HTMLDivElement>(null);

  // Loads write here at once: two reports of the end before the next drawing start one load.
  const latest = useRef({ hasMore, loading, shownCount, itemCount, initialLoading, onLoadMore });
  useLayoutEffect(() => {
    latest.current = { hasMore, loading, shownCount, itemCount, initialLoading, onLoadMore };
  });
  /** The running load, and after a failure the wait for a better connection. */
  const run = useRef<AbortController>(undefined);

  const changeHasMore = useCallback((value: boolean) => {
    latest.current.hasMore = value;
    setHasMoreState(value);
  }, []);
  const changeLoading = useCallback((value: boolean) => {
    latest.current.loading = value;
    setLoading(value);
  }, []);

  const load = useCallback(async () => {
    if (latest.current.initialLoading || latest.current.loading) return;
    run.current?.abort();
    const mine = new AbortController();
    run.current = mine;
    changeLoading(true);
    setFailed(false);
    try {
      const mayFollow = await latest.current.onLoadMore();
      if (mine.signal.aborted) return;
      changeHasMore(mayFollow);
      changeLoading(false);
    } catch (error) {
      console.error("Failed to load more items:", error);
      if (mine.signal.aborted) return;
      changeHasMore(false);
      changeLoading(false);
      setFailed(true);
      await untilOnline(RETRY_AFTER_MS, mine.signal);
      if (!mine.signal.aborted) changeHasMore(true);
    }
  }, [changeHasMore, changeLoading]);

  /** For an owner with another list: what still loads for the old one no longer counts. */
  const setHasMore = useCallback(
    (value: boolean) => {
      run.current?.abort();
      changeLoading(false);
      setFailed(false);
      changeHasMore(value);
    },
    [changeHasMore, changeLoading],
  );

  useEffect(() => {
    // In strict mode the component comes back at once and goes on.
    return () => run.current?.abort();
  }, []);

  const { visibleItems, isDrawn, setDrawnCount } = useGradualDrawing(items, Math.min(shownCount, itemCount));

  /** For an owner who keeps rows on view when others join above them: these come at once, and none goes meanwhile. */
  const setShowCount = useCallback(
    (count: SetStateAction<number>) => {
      setRevealedCount(count);
      setDrawnCount(count);
    },
    [setDrawnCount],
  );

  const filledAt = useRef(0);
  useLayoutEffect(() => {
    filledAt.current = visibleItems.length > 0 ? performance.now() + fillTime : 0;
  }, [visibleItems.length, fillTime]);

  // A new observer after every drawing tells again that the end is in view, so a short list goes on filling the screen.
  useEffect(() => {
    const bottom = bottomRef.current;
    if (!bottom || !isDrawn) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const observer = new IntersectionObserver((entries) => {
      // A busy page hears late, and of several changes at once.
      if (!entries.at(-1)?.isIntersecting) return;
      const early = filledAt.current - performance.now();
      if (early > 0) {
        observer.unobserve(bottom);
        timer = setTimeout(() => observer.observe(bottom), early);
        return;
      }
      const hiddenCount = latest.current.itemCount - latest.current.shownCount;
      if (hiddenCount > 0) {
        latest.current.shownCount += step;
        setRevealedCount((count) => count + step);
      }
      if (hiddenCount <= 2 * step && latest.current.hasMore) void load();
    }, observerOptions);
    observer.observe(bottom);
    return () => {
      clearTimeout(timer);
      observer.disconnect();
    };
  });

  return {
    visibleItems,
    loading,
    hasMore,
    /** The last load failed: the end of the list says so. It is tried again by itself. */
    failed,
    shouldShowLoadingIndicator: hasMore || shownCount < itemCount || loading,
    bottomRef,
    retryLoadMore: load,
    setHasMore,
    setLoading: changeLoading,
    setShowCount,
  };
}
