import { createContext } from "preact";
import { useContext, useLayoutEffect, useRef, useState } from "preact/hooks";

/** Whether what is drawn here lies in a minimised sheet, which takes part in nothing until it is restored. */
export const RestingContext = createContext(false);

interface Asked {
  answer: () => void;
  order: number;
}

const asked = new Set<Asked>();

let drawnCount = 0;
let watcher: CloseWatcher | undefined;

/**
 * One watcher serves the whole client, because those made without a press in between share their request. It is spent after
 * each request and made anew.
 */
function keepWatching(): void {
  if (!("CloseWatcher" in window)) return;
  if (asked.size === 0) {
    watcher?.destroy();
    watcher = undefined;
    return;
  }
  if (watcher) return;
  watcher = new CloseWatcher();
  watcher.onclose = () => {
    watcher = undefined;
    const [newest] = [...asked].sort((a, b) => b.order - a.order);
    try {
      newest?.answer();
    } finally {
      keepWatching();
    }
  };
}

/**
 * Answers the platform's request to close what is on top: Escape, or the back gesture. The newest component that is not in a
 * minimised sheet gets it. Does nothing where the platform knows no such requests.
 */
export function useCloseWatcher(callback: () => void): void {
  useCloseRequests(callback, useContext(RestingContext));
}

/** For the sheet itself, which knows whether it rests. Without a callback it leaves the requests to others. */
export function useCloseRequests(callback: (() => void) | undefined, isResting: boolean): void {
  const newest = useRef(callback);
  newest.current = callback;
  // A sheet is drawn before what lies in it, so its content goes first.
  const [order] = useState(() => ++drawnCount);
  const isAsked = Boolean(callback) && !isResting;

  useLayoutEffect(() => {
    if (!isAsked) return;
    const mine = { answer: () => newest.current?.(), order };
    asked.add(mine);
    keepWatching();
    return () => {
      asked.delete(mine);
      keepWatching();
    };
  }, [isAsked, order]);
}
