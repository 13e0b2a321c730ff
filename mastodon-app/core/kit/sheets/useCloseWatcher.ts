/*
 * Who presses Back or Escape closes what lies over the page. No browser tells of both by one way, so there are four:
 * - A close watcher hears Escape in Chromium, and Back on Android. (Where there is none, sheets listen to Escape themselves.)
 * - Back on a desk reaches no watcher: in Chromium the step itself is held (`holdBack`), once for each press in the page.
 * - Entries of our own in the history (`holdBackEntry.ts`) are what Back takes instead of the page: always in Safari and
 *   Firefox, which have no watchers; in Chromium where a step can't be held, from the first page of a visit and for the
 *   second of two things that lie over it.
 * - Each press in the page asks for all that anew (the listeners below `keepWatching`): browsers pass over entries, and close
 *   several things at once, that no press has asked for, such as a sheet that has opened by itself.
 */
import { createContext } from "preact";
import { useContext, useLayoutEffect, useRef, useState } from "preact/hooks";
import { holdBackEntry } from "./holdBackEntry.ts";

/** Whether what is drawn here lies in a minimised sheet, which takes part in nothing until it is restored. */
export const RestingContext = createContext(false);

interface Asked {
  answer: () => void;
  order: number;
}

const asked = new Set<Asked>();

let drawnCount = 0;
let watcher: CloseWatcher | undefined;

/** Gives the request to the newest component that wants to hear of it. */
function answerNewest(): void {
  const [newest] = [...asked].sort((a, b) => b.order - a.order);
  newest?.answer();
}

/**
 * Back on a desk reaches no watcher, and the page would change under an open sheet. The browser lets it be held once for each
 * press in the page, so nobody is locked in. A step that the client takes itself goes its way.
 */
function holdBack(event: NavigateEvent): void {
  const { navigationType, destination, cancelable, userInitiated } = event;
  const isBack = destination.index < (navigation.currentEntry?.index ?? 0);
  if (navigationType !== "traverse" || !isBack || !cancelable || !userInitiated) return;
  event.preventDefault();
  // What closes may take a step of its own, which has to wait for the end of this one.
  setTimeout(answerNewest);
}

const holdEntry = holdBackEntry({ count: () => asked.size, close: answerNewest });

/** From the first page of a visit Back leads to another one, which nothing can hold. In a tab of its own it leads nowhere. */
function leavesWithBack(): boolean {
  const { navigation } = globalThis;
  if (!navigation) return true;
  const entries = navigation.entries();
  const before = entries[(navigation.currentEntry?.index ?? 0) - 1];
  return before ? !before.sameDocument : history.length > entries.length;
}

/**
 * One watcher serves the whole client, because those made without a press in between share their request. It is spent after
 * each request and made anew.
 */
function keepWatching(): void {
  if (!("CloseWatcher" in window)) {
    holdEntry();
    return;
  }
  // Of two steps back without a press in between the second can't be held.
  if (asked.size > 1 || (asked.size > 0 && leavesWithBack())) holdEntry();
  const { navigation } = globalThis;
  if (asked.size > 0) navigation?.addEventListener("navigate", holdBack);
  else navigation?.removeEventListener("navigate", holdBack);
  if (asked.size === 0) {
    watcher?.destroy();
    watcher = undefined;
    return;
  }
  if (watcher) return;
  watcher = new CloseWatcher();
  watcher.onclose = () => {
    watcher = undefined;
    try {
      answerNewest();
    } finally {
      keepWatching();
    }
  };
}

// After whatever the press does: it may close what is open.
for (const press of ["mousedown", "click", "keydown"])
  globalThis.window?.addEventListener(press, () => setTimeout(keepWatching), { capture: true });

/**
 * Answers the platform's request to close what is on top: Escape, or the back gesture. The newest component that is not in a
 * minimised sheet gets it. Where the platform knows no such requests, Back alone asks.
 */
export function useCloseWatcher(callback: () => void): void {
  useCloseRequests(callback, useContext(RestingContext));
}

/** The same for what is drawn at times only: each time it is the newest. */
export function CloseRequests({ onRequest }: { onRequest: () => void }) {
  useCloseWatcher(onRequest);
  return null;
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
