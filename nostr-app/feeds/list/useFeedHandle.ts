import { type Ref, type RefObject, useEffect, useImperativeHandle, useMemo, useRef, useState } from "react";

/** What the controls around a feed do with its list. */
export interface FeedListHandle {
  scrollToTop: (behavior?: ScrollBehavior) => void;
  /** Brings the reader to the top and loads everything anew. */
  refresh: () => void;
}

/** What the reader does there is drawn first. */
const SCROLL_AFTER_MS = 20;
const REFRESH_AFTER_MS = 500;
const PULL_MS = 1000;

/** `anchor` stands before the list. The count grows with each refresh. */
export function useFeedHandle(ref: Ref<FeedListHandle> | undefined, anchor: RefObject<Element | null>) {
  const [refreshCount, setRefreshCount] = useState(0);
  const timers = useRef(new Set<ReturnType<typeof setTimeout>>());
  useEffect(() => {
    const { current } = timers;
    return () => {
      for (const timer of current) clearTimeout(timer);
    };
  }, []);

  const actions = useMemo(() => {
    function later(step: () => void, milliseconds: number) {
      const timer = setTimeout(() => {
        timers.current.delete(timer);
        step();
      }, milliseconds);
      timers.current.add(timer);
    }
    function scrollToTop(behavior: ScrollBehavior = "instant") {
      later(() => anchor.current?.scrollIntoView({ behavior, block: "start" }), SCROLL_AFTER_MS);
    }
    const reload = () => setRefreshCount((count) => count + 1);
    function refresh() {
      scrollToTop();
      later(reload, REFRESH_AFTER_MS);
    }
    async function pull() {
      refresh();
      await new Promise((resolve) => setTimeout(resolve, PULL_MS));
    }
    return { scrollToTop, refresh, reload, pull };
  }, [anchor]);

  useImperativeHandle(ref, () => ({ scrollToTop: actions.scrollToTop, refresh: actions.refresh }), [actions]);
  return { refreshCount, ...actions };
}
