import { type Ref, type RefObject, useEffect, useImperativeHandle, useMemo, useRef, useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import { clientService } from "../../services/singletons.ts";
import { isTopInView } from "../../ui/lists/useKeepShown.ts";
import { READING_GESTURES } from "../../ui/navigation/holdPlace.ts";
import type { FeedRequest } from "./feedTimeline.ts";

/** What the controls around a feed do with its list. */
export interface FeedListHandle {
  scrollToTop: (behavior?: ScrollBehavior) => void;
  /** Brings the reader to the top and loads everything anew. */
  refresh: () => void;
  /** Whether the reader has not gone down into the list. */
  isTopInView: () => boolean;
}

/** What the reader does there is drawn first. */
const SCROLL_AFTER_MS = 20;
/** So long a slow device may be on its way to the top. */
const ON_THE_WAY_MS = 3000;
const REFRESH_AFTER_MS = 500;
const PULL_MS = 1000;

interface FeedSource extends Pick<FeedRequest, "subRequests" | "showKinds" | "areAlgoRelays"> {
  onRefresh?: (() => void) | undefined;
}

/**
 * `anchor` stands before the list. `feedKey` is another one for another feed, for another account, and after each
 * refresh: what belongs to one of them must not outlive it.
 */
export function useFeedHandle(
  ref: Ref<FeedListHandle> | undefined,
  anchor: RefObject<Element | null>,
  { subRequests, showKinds, areAlgoRelays, onRefresh }: FeedSource,
) {
  const { pubkey } = useNostr();
  const [refreshCount, setRefreshCount] = useState(0);
  const getOnRefresh = useLatest(onRefresh);
  const getSubRequests = useLatest(subRequests);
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
      later(() => {
        // Browsers keep in view what they pass: notes that join meanwhile would stay above the reader.
        const style = anchor.current?.parentElement?.style;
        style?.setProperty("overflow-anchor", "none");
        const reading = new AbortController();
        const keepInView = () => {
          reading.abort();
          style?.removeProperty("overflow-anchor");
        };
        // Whoever reads on needs that again.
        for (const gesture of READING_GESTURES)
          window.addEventListener(gesture, keepInView, { signal: reading.signal });
        later(keepInView, ON_THE_WAY_MS);
        anchor.current?.scrollIntoView({ behavior, block: "start" });
      }, SCROLL_AFTER_MS);
    }
    const allowLogins = () => clientService.allowLogins(getSubRequests().flatMap(({ urls }) => urls));
    function reload() {
      allowLogins();
      setRefreshCount((count) => count + 1);
    }
    function refresh() {
      getOnRefresh()?.();
      scrollToTop();
      later(reload, REFRESH_AFTER_MS);
    }
    async function pull() {
      refresh();
      await new Promise((resolve) => setTimeout(resolve, PULL_MS));
    }
    return { scrollToTop, refresh, reload, pull, allowLogins };
  }, [anchor, getOnRefresh, getSubRequests]);

  useImperativeHandle(ref, () => {
    const { scrollToTop, refresh } = actions;
    return { scrollToTop, refresh, isTopInView: () => isTopInView(anchor.current) };
  }, [actions, anchor]);
  const feedKey = JSON.stringify([subRequests, showKinds, areAlgoRelays, refreshCount, pubkey]);
  return { feedKey, ...actions };
}
