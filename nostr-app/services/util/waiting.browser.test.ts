import { afterEach, expect, test, vi } from "vitest";
import { listenOnline } from "./online.ts";
import { runInTurn } from "./runInTurn.ts";
import { untilOnline } from "./untilOnline.ts";

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test("steps of one name run one after another, also after a failed one and beside other tabs", async () => {
  const order: string[] = [];
  const otherTab = Promise.withResolvers<void>();
  // Locks hold for all tabs alike, so this stands for another one.
  const held = navigator.locks.request("corvane:list", () => otherTab.promise);
  const failing = runInTurn("list", async () => {
    order.push("first");
    throw new Error("lost");
  });
  const next = runInTurn("list", async () => order.push("second"));
  await runInTurn("another list", async () => order.push("another"));
  expect(order).toEqual(["another"]);

  otherTab.resolve();
  await expect(failing).rejects.toThrow("lost");
  await expect(next).resolves.toBe(3);
  await held;
});

test.each([
  ["before it had begun", false, 0],
  ["after that", true, 0],
  ["a moment before the page learnt of it", true, 1],
  ["as a link was pressed, long before the page learnt of it", true, 600],
])(
  "a step that Safari has cut off %s is done once when its user is back",
  async (_, hasBegun, leftAfterMs) => {
    const work = Promise.withResolvers<string>();
    const step = vi.fn(() => work.promise);
    const isCutOff = Promise.withResolvers<void>();
    vi.spyOn(navigator, "vendor", "get").mockReturnValue("Apple Computer, Inc.");
    const reading = vi.spyOn(Blob.prototype, "text");
    if (leftAfterMs > 1) reading.mockRejectedValue(new DOMException("The I/O read operation failed."));
    function leave() {
      reading.mockRestore();
      window.dispatchEvent(new Event("pagehide"));
      isCutOff.resolve();
    }
    const request = vi.spyOn(navigator.locks, "request");
    request.mockImplementationOnce(async (_name: string, begin: unknown) => {
      if (hasBegun && typeof begin === "function") begin();
      if (leftAfterMs > 0) setTimeout(leave, leftAfterMs);
      else leave();
      throw new DOMException("The browsing context is going away", "AbortError");
    });
    const done = runInTurn("cut off", step);
    await isCutOff.promise;
    work.resolve("done");
    window.dispatchEvent(new Event("pageshow"));
    expect(await done).toBe("done");
    expect([step.mock.calls.length, request.mock.calls.length]).toEqual([1, 2]);
  },
);

test("a wait for the network ends with it, with its time, or when nobody waits any more", async () => {
  vi.useFakeTimers();
  const ended = vi.fn();
  untilOnline(60_000).then(() => ended("online"));
  untilOnline(1000).then(() => ended("time"));
  const abort = new AbortController();
  untilOnline(60_000, abort.signal).then(() => ended("abort"));
  untilOnline(60_000, AbortSignal.abort()).then(() => ended("at once"));

  await vi.advanceTimersByTimeAsync(0);
  expect(ended.mock.calls).toEqual([["at once"]]);
  await vi.advanceTimersByTimeAsync(1000);
  abort.abort();
  await vi.advanceTimersByTimeAsync(0);
  window.dispatchEvent(new Event("online"));
  await vi.advanceTimersByTimeAsync(0);
  expect(ended.mock.calls.flat()).toEqual(["at once", "time", "abort", "online"]);
});

test("what fails again in the first moments of a new network is tried once more", async () => {
  vi.useFakeTimers();
  const retry = vi.fn();
  const stop = listenOnline(retry);
  window.dispatchEvent(new Event("online"));
  expect(retry).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(retry).toHaveBeenCalledTimes(2);
  stop();
  window.dispatchEvent(new Event("online"));
  expect(retry).toHaveBeenCalledTimes(2);
});
