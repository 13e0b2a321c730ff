/*
 * Checks when a failed load is asked for again and when it is left alone, on a clock that the
 * tests move themselves. `setUp` makes a tracker with a load that counts its calls and fails until
 * `isOver` is set, so `state.count` tells how often the server was asked. An event target of the
 * test's own takes the page's place, so that "online" can be sent by hand.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Signal } from "../core/signals.ts";
import { displayRelativeTime, renewRelativeTimeBase } from "../core/utils.ts";
import { createOutage, createRefusal, HeldAnswers } from "./requests/fixture.ts";
import { RequestTracker } from "./requestTracker.ts";

const page = new EventTarget();

beforeEach(() => {
  vi.useFakeTimers();
  for (const level of ["warn", "error"] as const) vi.spyOn(console, level).mockImplementation(() => {});
  // The tracker calls this on `globalThis`; without the binding `page` would not be `this`, and no
  // listener would be registered on it.
  vi.stubGlobal("addEventListener", page.addEventListener.bind(page));
  vi.stubGlobal("removeEventListener", page.removeEventListener.bind(page));
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

function lose(): never {
  throw createOutage();
}
/**
 * `run()` gives undefined for these instead of rejecting, so tests await it without a catch.
 */
function refuse(status: number, headers: Record<string, string> = {}): never {
  throw createRefusal(status, {}, headers);
}

/** A request that fails with `fail` until `isOver`; whoever draws it follows its status. */
function setUp(fail: () => never, { isFollowed = true, replacesList = false } = {}) {
  const tracker = new RequestTracker();
  const state = { count: 0, isOver: false };
  const load = async () => {
    state.count++;
    if (!state.isOver) fail();
  };
  // `retry` is `run` itself, so a repeated load is tracked with the same options and its failure
  // sets up the next try.
  const run = (): Promise<unknown> => tracker.run("list", load, { retry: run, replacesList });
  const follow = () => {
    tracker.statusStore.$statuses.get("list");
    const cell = tracker.statusStore.$statuses.map.get("list");
    // The tracker repeats on its own only what somebody follows. The callback can stay empty,
    // since being watched is all that counts.
    if (cell) new Signal.subtle.Watcher(() => {}).watch(cell);
  };
  if (isFollowed) follow();
  return { tracker, state, run, follow };
}

test("what got no answer is asked for every ten seconds, until it comes", async () => {
  const { tracker, state, run } = setUp(lose);
  await run().catch(() => {});
  await vi.advanceTimersByTimeAsync(9000);
  expect(state.count).toBe(1);
  // The timer fires a millisecond after a try is due, and the next pause starts from there: tries
  // fall at about 10,001 and 20,002 ms, both before the 20,500 reached here.
  await vi.advanceTimersByTimeAsync(11_500);
  expect(state.count).toBe(3);
  state.isOver = true;
  await vi.advanceTimersByTimeAsync(60_000);
  expect(state.count).toBe(4);
  expect(tracker.statusStore.getError("list")).toBeNull();
});

test("the network's return is not waited out", async () => {
  const { state, run } = setUp(lose);
  await run().catch(() => {});
  state.isOver = true;
  page.dispatchEvent(new Event("online"));
  await vi.advanceTimersByTimeAsync(200);
  expect(state.count).toBe(2);
});

test("a busy server is left alone as long as it asks, or for a minute", async () => {
  const wishful = setUp(() => refuse(429, { "Retry-After": "25" }));
  const silent = setUp(() => refuse(429));
  await Promise.all([wishful.run(), silent.run()]);
  // The event brings forward only what got no answer, so both counts stay at 1. After 26 s the
  // wish for 25 s is over, after 61 s the silent server's minute.
  page.dispatchEvent(new Event("online"));
  await vi.advanceTimersByTimeAsync(24_000);
  expect([wishful.state.count, silent.state.count]).toEqual([1, 1]);
  await vi.advanceTimersByTimeAsync(2000);
  expect([wishful.state.count, silent.state.count]).toEqual([2, 1]);
  await vi.advanceTimersByTimeAsync(35_000);
  expect(silent.state.count).toBe(2);
});

test("an older request that ends late changes nothing: it may have asked for something else", async () => {
  const { tracker } = setUp(lose);
  const answers = new HeldAnswers<() => unknown>();
  const search = (): Promise<unknown> =>
    tracker.run("list", async () => (await answers.ask())(), { retry: search });
  const searches = [search(), search(), search(), search()].map((running) => running.catch(() => {}));
  answers.release(3, () => "found");
  await searches[3];
  // The fourth search began last and has succeeded, so this failure sets no error and plans no
  // retry.
  answers.release(0, lose);
  await searches[0];
  expect(tracker.statusStore.getError("list")).toBeNull();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(answers.count).toBe(4);

  const newest = search().catch(() => {});
  answers.release(4, lose);
  await newest;
  // The newest run has failed and is no longer loading, so this late success must neither clear
  // its error nor cancel its retry. That retry is the sixth question.
  answers.release(1, () => "found for what was typed before");
  await searches[1];
  await vi.advanceTimersByTimeAsync(10_500);
  expect(answers.count).toBe(6);
});

test.each([
  ["a refusal", 400],
  ["that a server lacks a feature", 501],
])("%s is final, except for the reader", async (_case, status) => {
  const { tracker, state, run } = setUp(() => refuse(status));
  await run();
  // A refusal is due at Infinity, for which no timer is set. The entry stays, though, and
  // `tryAgain` finds it.
  await vi.advanceTimersByTimeAsync(600_000);
  expect(state.count).toBe(1);
  await tracker.tryAgain("list");
  expect(state.count).toBe(2);
});

test("nothing is asked for a screen that nobody sees, and all of it once it is shown again", async () => {
  const { state, run, follow } = setUp(lose, { isFollowed: false });
  await run().catch(() => {});
  await vi.advanceTimersByTimeAsync(60_000);
  expect(state.count).toBe(1);
  follow();
  // A request that is due but not followed is put off by another pause, not dropped, so exactly
  // one check falls into these ten seconds.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(state.count).toBe(2);
});

test("a list is not replaced under a reader who is far down in it", async () => {
  const { state, run } = setUp(lose, { replacesList: true });
  await run().catch(() => {});
  vi.stubGlobal("scrollY", 3000);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(state.count).toBe(1);
  vi.stubGlobal("scrollY", 0);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(state.count).toBe(2);
});

test("where one gets through at the reader's wish, the others are asked for too", async () => {
  const { tracker, state, run } = setUp(lose);
  const another = (): Promise<unknown> =>
    tracker.run("another", async () => state.isOver || lose(), { retry: another });
  await Promise.allSettled([run(), another()]);
  await tracker.tryAgain("another");
  // Only a retry that succeeds hurries the others; this one has failed again, so "list" keeps its
  // pause.
  expect(state.count).toBe(1);
  state.isOver = true;
  await tracker.tryAgain("another");
  await vi.advanceTimersByTimeAsync(200);
  expect(state.count).toBe(2);
});

test.each([
  [{ replacesList: true }, "2h"],
  [{ replacesList: false }, "1m"],
  [{ replacesList: true, isFollowed: false }, "1m"],
])(
  "a post that came while the page stood open has its age once a list of %j is there",
  async (options, age) => {
    renewRelativeTimeBase();
    const { state, run } = setUp(lose, options);
    state.isOver = true;
    const writtenAtMs = Date.now() + 3_600_000;
    // The clock now stands three hours after the base and the post one hour after it. A renewed
    // base gives 3 - 1 = 2h; with the old one the post lies ahead of the base and shows 1m.
    vi.setSystemTime(writtenAtMs + 7_200_000);
    await run();
    expect(displayRelativeTime(writtenAtMs)).toBe(age);
  },
);
