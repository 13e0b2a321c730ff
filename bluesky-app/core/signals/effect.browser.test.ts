/*
 * Drives `effect` through faked time, spied animation frames and a stubbed `document.hidden`, and
 * checks when the callback and its clean-up run. The usual pattern is to change cells, let a frame
 * pass and then count runs or compare a log, since a change only requests a later run. Further
 * tests cover effects that write what they read, callbacks that throw, hidden pages and the
 * trigger log.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { effect, Signal, untrack } from "../signals.ts";

const FRAME_MS = 16;
const frame = () => vi.advanceTimersByTime(FRAME_MS);
/**
 * Stubbing the getter alone would go unnoticed by a request already made; the event is what moves
 * it to a timer.
 */
const setHidden = (isHidden: boolean) => {
  vi.spyOn(document, "hidden", "get").mockReturnValue(isHidden);
  document.dispatchEvent(new Event("visibilitychange"));
};

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

test("runs at once, then once a frame however many of its cells change, with clean-up in between", () => {
  const [$first, $second] = [new Signal.State(0), new Signal.State(0)];
  const log: string[] = [];
  const dispose = effect(() => {
    const seen = `${$first.get()}/${$second.get()}`;
    log.push(`run ${seen}`);
    return () => log.push(`clean ${seen}`);
  });
  // Five writes ask for one frame between them, so the values 1 to 4 are never seen.
  for (let value = 1; value <= 5; value++) $first.set(value);
  $second.set(1);
  expect(log).toEqual(["run 0/0"]);
  frame();
  frame();
  expect(log).toEqual(["run 0/0", "clean 0/0", "run 5/1"]);
  // This requests a run that the disposal then cancels, which is why "clean 5/1" is logged but
  // never "run 6/1".
  $first.set(6);
  dispose();
  frame();
  dispose();
  expect(log).toEqual(["run 0/0", "clean 0/0", "run 5/1", "clean 5/1"]);
});

test("runs only for real changes of what its last run read", () => {
  const $value = new Signal.State(Number.NaN);
  const $always = new Signal.State(0, { equals: () => false });
  const $untracked = new Signal.State(0);
  const $chosen = new Signal.State(true);
  const isPositive = new Signal.Computed(() => $value.get() > 0);
  const run = vi.fn(() => {
    untrack(() => $untracked.get());
    if ($chosen.get()) return void [isPositive.get(), $always.get()];
  });
  const dispose = effect(run);
  const runsAfter = (change: () => void) => {
    run.mockClear();
    change();
    frame();
    return run.mock.calls.length;
  };
  expect(runsAfter(() => $value.set(Number.NaN))).toBe(0);
  // The cell changes from NaN to -1, but `isPositive` stays false, so the callback isn't called.
  expect(runsAfter(() => $value.set(-1))).toBe(0);
  expect(runsAfter(() => $value.set(1))).toBe(1);
  expect(runsAfter(() => $always.set(0))).toBe(1);
  expect(runsAfter(() => $untracked.set(1))).toBe(0);
  // This run no longer reads `isPositive` and `$always`, which drops both as sources; the next
  // write to `$value` therefore goes unheard.
  expect(runsAfter(() => $chosen.set(false))).toBe(1);
  expect(runsAfter(() => $value.set(-1))).toBe(0);
  dispose();
});

test("an effect made inside another is its own, and stays out of the outer one's reads", () => {
  const $inner = new Signal.State(0);
  const inner = vi.fn(() => void $inner.get());
  // Returning the inner disposer makes it the outer effect's clean-up, so disposing of the outer
  // one stops both.
  const outer = vi.fn(() => effect(inner));
  const dispose = effect(outer);
  $inner.set(1);
  frame();
  expect([outer.mock.calls.length, inner.mock.calls.length]).toEqual([1, 2]);
  dispose();
  $inner.set(2);
  frame();
  expect(inner).toHaveBeenCalledTimes(2);
});

describe("writes of the effect itself", () => {
  test("a load that the effect starts shows as loading, and what arrives is drawn", () => {
    const $status = new Signal.State("none");
    const $post = new Signal.State("");
    const screen = new Signal.Computed(() => `${$status.get()} ${$post.get()}`);
    const drawn: string[] = [];
    const dispose = effect(() => {
      drawn.push(screen.get());
      // The first run draws "none " and then writes a cell that it has already read. No
      // notification follows from that, so the second drawing comes from the extra look that the
      // effect requests after its own writes.
      if (untrack(() => $status.get()) === "none") $status.set("loading");
    });
    frame();
    frame();
    $post.set("hello");
    frame();
    expect(drawn).toEqual(["none ", "loading ", "loading hello"]);
    dispose();
  });

  test("one that never comes to rest is stopped, said aloud, and still hears of later changes", () => {
    const complain = vi.spyOn(console, "error").mockImplementation(() => {});
    vi.spyOn(console, "debug").mockImplementation(() => {});
    const $count = new Signal.State(0);
    const double = new Signal.Computed(() => $count.get() * 2);
    const run = vi.fn(() => $count.set(double.get() + 1));
    const dispose = effect(run, { debugName: "restless" });
    for (let count = 0; count < 50; count++) frame();
    // Each run writes one more than double the count (1, 3, 7 and so on). The first run may be
    // followed by ten more on its own account, so it stops at eleven.
    expect(run.mock.calls.length).toBeLessThan(20);
    expect(complain).toHaveBeenCalledExactlyOnceWith(expect.stringContaining("effect(restless)"));
    run.mockClear();
    $count.set(0);
    frame();
    expect(run).toHaveBeenCalledOnce();
    dispose();
  });
});

describe("failures", () => {
  /** Frame callbacks are run by hand, so that what they throw can be looked at. */
  function collectFrames() {
    let waiting: FrameRequestCallback[] = [];
    vi.spyOn(window, "requestAnimationFrame").mockImplementation((run) => waiting.push(run));
    return () => {
      const errors: string[] = [];
      for (const run of waiting.splice(0)) {
        try {
          run(0);
        } catch (error) {
          errors.push(String(error));
        }
      }
      waiting = [];
      return errors;
    };
  }

  test("a callback or clean-up that throws is reported once, and the effect goes on", () => {
    const nextFrame = collectFrames();
    const $value = new Signal.State("good");
    const drawn: string[] = [];
    const dispose = effect(() => {
      const value = $value.get();
      if (value === "bad") throw new Error("malformed");
      drawn.push(value);
      return () => {
        if (value === "sticky") throw new Error("stuck");
      };
    });
    const errorsAfter = (value: string) => {
      $value.set(value);
      return [...nextFrame(), ...nextFrame()];
    };
    expect(errorsAfter("bad")).toEqual(["Error: malformed"]);
    expect(errorsAfter("sticky")).toEqual([]);
    // The clean-up of the "sticky" run throws here, before "next" is drawn; the callback still
    // runs, and the error surfaces afterwards.
    expect(errorsAfter("next")).toEqual(["Error: stuck"]);
    expect(errorsAfter("last")).toEqual([]);
    expect(drawn).toEqual(["good", "sticky", "next", "last"]);
    dispose();
  });

  test("a first run that throws leaves no effect behind; a clean-up that throws stops it all the same", () => {
    const $value = new Signal.State(0);
    const failing = vi.fn(() => {
      $value.get();
      throw new Error("first");
    });
    expect(() => effect(failing)).toThrow("first");
    const run = vi.fn(() => {
      $value.get();
      return () => {
        throw new Error("clean-up");
      };
    });
    // `effect` itself succeeds here; `toThrow` calls the returned disposer, and that is where the
    // clean-up throws.
    expect(effect(run)).toThrow("clean-up");
    $value.set(1);
    frame();
    expect([failing.mock.calls.length, run.mock.calls.length]).toEqual([1, 1]);
  });
});

test("in a hidden page only those with `runWhenHidden` run, also when their frame was already requested", () => {
  const waiting: FrameRequestCallback[] = [];
  // Collected frames are never run, as in a hidden page, so any further run must have come from a
  // timer.
  vi.spyOn(window, "requestAnimationFrame").mockImplementation((run) => waiting.push(run));
  const $unread = new Signal.State(0);
  const notify = vi.fn(() => void $unread.get());
  const draw = vi.fn(() => void $unread.get());
  const disposers = [effect(notify, { runWhenHidden: true }), effect(draw)];
  $unread.set(1);
  // `notify` had already requested a frame; the event swaps it for a timer, while `draw` keeps
  // waiting for its frame.
  setHidden(true);
  vi.advanceTimersByTime(0);
  expect([notify.mock.calls.length, draw.mock.calls.length]).toEqual([2, 1]);
  $unread.set(2);
  vi.advanceTimersByTime(0);
  expect([notify.mock.calls.length, draw.mock.calls.length]).toEqual([3, 1]);
  setHidden(false);
  $unread.set(3);
  // Visible again, `notify` asks for a frame, which never comes here, and no timer stands in for
  // it.
  vi.advanceTimersByTime(100);
  expect(notify).toHaveBeenCalledTimes(3);
  for (const dispose of disposers) dispose();
});

test("a named effect logs the tree of changed cells that made it run", () => {
  const debug = vi.spyOn(console, "debug").mockImplementation(() => {});
  const named = <T extends { __debugName: string }>(cell: T, name: string) =>
    Object.assign(cell, { __debugName: name });
  const $post = named(new Signal.State("a"), "store.$posts[a]");
  const $still = named(new Signal.State("b"), "store.$still");
  const $likes = named(new Signal.State(0), "store.$likes");
  const hydrated = named(new Signal.Computed(() => $post.get() + $likes.get() + $still.get()), "hydrated");
  const dispose = effect(() => void [hydrated.get(), $still.get(), $post.get()], { debugName: "card" });
  expect(debug).not.toHaveBeenCalled();
  $post.set("c");
  $likes.set(1);
  frame();
  const tick = $likes.__lastChangedTick;
  // `$still` did not change and is left out. `$post` is read both through `hydrated` and directly,
  // so its second place is only a reference back. The ticks differ by one because each real change
  // raises the counter once.
  expect(debug.mock.calls).toEqual([
    [
      [
        `[T${tick}] effect(card) firing, caused by:`,
        "├─ computed hydrated",
        `│  ├─ state store.$posts[a] @T${tick - 1}`,
        `│  └─ state store.$likes @T${tick}`,
        "└─ ↺ store.$posts[a]",
      ].join("\n"),
    ],
  ]);
  dispose();
});
