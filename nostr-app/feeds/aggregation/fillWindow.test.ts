/*
 * Runs `fillWindow` against a small store and a fake `loadMore`, with timers that the test moves
 * by hand. Each page adds one note 20 seconds older than the last, so the window's end at 50 is
 * passed after three good pages. The second call fails, which brings in the retry wait.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { createStore } from "../../services/util/store.ts";
import type { FeedState } from "../list/feedTimeline.ts";
import { fillWindow } from "./fillWindow.ts";

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test("pages are loaded until the window is covered; one that fails is asked for again later", async () => {
  const { get, set } = createStore<FeedState>({
    events: [createFakeEvent({ created_at: 100 })],
    storedEvents: [],
    newEvents: [],
    loading: false,
    areAllHeard: true,
    restsOnStored: false,
    needsLogin: false,
    reachedEnd: false,
    timelineKey: "key",
    gapCount: 0,
  });
  // It throws before `set`, so a failed call leaves the list as it was and the next one goes on
  // from 80.
  const loadMore = vi.fn(async () => {
    if (loadMore.mock.calls.length === 2) throw new Error("offline");
    const oldest = get().events.at(-1)?.created_at ?? 0;
    set({ events: [...get().events, createFakeEvent({ created_at: oldest - 20 })] });
    return true;
  });
  const showState = vi.fn();
  const filling = fillWindow({ get, loadMore }, 50, new AbortController().signal, showState);
  // One millisecond short of the wait there is still no third call; the last one brings 60 and
  // then 40.
  await vi.advanceTimersByTimeAsync(29_999);
  expect(loadMore).toHaveBeenCalledTimes(2);
  expect(showState).toHaveBeenLastCalledWith("failed");
  await vi.advanceTimersByTimeAsync(1);
  await filling;
  expect(get().events.map(({ created_at }) => created_at)).toEqual([100, 80, 60, 40]);
  expect(showState).toHaveBeenLastCalledWith("idle");
});
