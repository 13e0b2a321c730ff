import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import {
  AsyncValueCache,
  BoundedMap,
  batchPerTick,
  fetchWithTimeout,
  isPromise,
  Poller,
  TimeoutError,
  throttle,
  throttleByKey,
  WindowedCounter,
  wait,
  withTimeout,
} from "../../utils.ts";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/** Operations that the test ends one by one, in any order. */
function createOperations<Result>() {
  const running: { resolve: (result: Result) => void; reject: (error: Error) => void }[] = [];
  const run = vi.fn(() => new Promise<Result>((resolve, reject) => running.push({ resolve, reject })));
  return { running, run };
}

test("throttled calls are dropped, each key by itself", () => {
  const [calls, keyed]: [number[], string[]] = [[], []];
  const call = throttle((value: number) => calls.push(value));
  const callKeyed = throttleByKey((key: string) => keyed.push(key), { delay: 100 });
  for (const value of [1, 2, 3]) {
    call(value);
    callKeyed("a");
    vi.advanceTimersByTime(125);
  }
  callKeyed("b");
  expect(calls).toEqual([1, 3]);
  expect(keyed).toEqual(["a", "a", "a", "b"]);
});

describe("BoundedMap", () => {
  test.each([
    ["fifo", "ab"],
    ["lru", "ba"],
  ] as const)("%s drops the oldest", (policy, evictedInOrder) => {
    const evicted: string[] = [];
    const map = new BoundedMap<string, number>(2, {
      policy,
      onEvict: (key, value) => evicted.push(key + value),
    });
    map.set("a", 1).set("b", 2);
    map.get("a");
    map.peek("b");
    map.set("c", 3).set("d", 4);
    expect(evicted.map((text) => text[0]).join("")).toBe(evictedInOrder);
    map.set("c", 5).set("e", 6);
    expect(evicted.at(-1)).toBe("c5");
  });

  test("of size 0 holds nothing", () => {
    const onEvict = vi.fn();
    expect(new BoundedMap(0, { onEvict }).set("a", 1).size).toBe(0);
    expect(onEvict).toHaveBeenCalledExactlyOnceWith("a", 1);
  });
});

describe("AsyncValueCache", () => {
  test("requests share one run; its value then comes at once, also a null; failures aren't kept", async () => {
    const cache = new AsyncValueCache<string, number | null>(2);
    const { running, run } = createOperations<number | null>();
    const first = cache.request("a", run);
    expect(cache.request("a", run)).toBe(first);
    running[0]?.reject(new Error("offline"));
    await expect(first).rejects.toThrow("offline");
    const second = cache.request("a", run);
    expect(isPromise(second)).toBe(true);
    running[1]?.resolve(null);
    await second;
    expect([cache.request("a", run), cache.peek("a"), cache.size]).toEqual([null, { value: null }, 1]);
    expect(run).toHaveBeenCalledTimes(2);
  });

  test("a run that was invalidated serves its callers only", async () => {
    const cache = new AsyncValueCache<string, string>(2);
    const { running, run } = createOperations<string>();
    const old = cache.request("a", run);
    cache.invalidate((key) => key === "a");
    const current = cache.request("a", run);
    running[1]?.resolve("new");
    running[0]?.resolve("old");
    expect(await Promise.all([old, current])).toEqual(["old", "new"]);
    expect(cache.request("a", run)).toBe("new");
  });
});

test("a key is reported once a window, with the number of its different tags", () => {
  const counter = new WindowedCounter({ windowMs: 1000, limit: 3 });
  const tags = ["x", "y", "x", "z"];
  expect(tags.map((tag) => counter.record("a", tag))).toEqual([null, null, { total: 3, distinct: 2 }, null]);
  vi.advanceTimersByTime(1001);
  expect([1, 2, 3].map(() => counter.record("a"))).toEqual([null, null, { total: 3, distinct: null }]);
});

describe("batchPerTick", () => {
  test("gathers one stretch of work and answers each item by itself", async () => {
    const runBatch = vi.fn((items: number[]) =>
      items.map((item) => (item === 2 ? new Error("no 2") : item * 10)),
    );
    const request = batchPerTick(runBatch);
    const results = await Promise.allSettled([request(1), request(2), request(3)]);
    expect(
      results.map((result) => (result.status === "fulfilled" ? result.value : result.reason.message)),
    ).toEqual([10, "no 2", 30]);
    await request(4);
    expect(runBatch.mock.calls).toEqual([[[1, 2, 3]], [[4]]]);
  });

  test.each([
    [() => [1, 2], "batchPerTick expected 3 results, got 2"],
    [() => undefined as never, "batchPerTick expected 3 results, got undefined"],
    [() => Promise.reject(new Error("worker gone")), "worker gone"],
  ])("a useless answer fails everybody (%#)", async (runBatch, message) => {
    const request = batchPerTick<number, number>(runBatch);
    const results = await Promise.allSettled([request(1), request(2), request(3)]);
    expect(results.map((result) => result.status === "rejected" && result.reason.message)).toEqual(
      Array(3).fill(message),
    );
  });
});

test("an aborted wait ends with the reason and leaves no timer", async () => {
  const controller = new AbortController();
  const waiting = wait(1000, { signal: controller.signal });
  controller.abort("left");
  await expect(waiting).rejects.toBe("left");
  await expect(wait(1000, { signal: controller.signal })).rejects.toBe("left");
  expect(vi.getTimerCount()).toBe(0);
});

describe("Poller", () => {
  test.for([
    ["late", () => Promise.reject(new Error("offline"))],
    [
      "at once",
      () => {
        throw new Error("offline");
      },
    ],
  ] as const)("goes on after failures that come %s, and stops for good", async ([, fail]) => {
    const complain = vi.spyOn(console, "error").mockImplementation(() => {});
    const poll = vi.fn<() => unknown>(fail);
    const poller = new Poller(poll, 1000);
    poller.start();
    poller.start();
    expect(poll).toHaveBeenCalledTimes(1);
    await vi.advanceTimersByTimeAsync(2000);
    expect([poll.mock.calls.length, complain.mock.calls.length]).toEqual([3, 3]);
    poller.stop();
    expect([poller.isRunning, vi.getTimerCount()]).toEqual([false, 0]);
    complain.mockRestore();
  });

  test("never has two calls running, also across a restart", async () => {
    const { running, run } = createOperations<void>();
    const poller = new Poller(run, 1000);
    poller.start();
    poller.restart();
    await vi.advanceTimersByTimeAsync(5000);
    expect(run).toHaveBeenCalledTimes(1);
    running[0]?.resolve();
    await vi.advanceTimersByTimeAsync(1000);
    expect(run).toHaveBeenCalledTimes(2);
    poller.stop();
    running[1]?.resolve();
    await vi.advanceTimersByTimeAsync(5000);
    expect([run.mock.calls.length, vi.getTimerCount()]).toEqual([2, 0]);
  });
});

describe("time limits", () => {
  test("a function that gives its own error when aborted still counts as timed out", async () => {
    const work = withTimeout(
      (signal) =>
        new Promise<never>((_, reject) => {
          signal.addEventListener("abort", () => reject(new Error("stopped")));
        }),
      500,
    );
    const outcome = expect(work).rejects.toThrow(new TimeoutError());
    await vi.advanceTimersByTimeAsync(500);
    await outcome;
    await expect(withTimeout(async () => "done", 500)).resolves.toBe("done");
    await expect(withTimeout(() => Promise.reject(new Error("broken")), 500)).rejects.toThrow("broken");
    expect(vi.getTimerCount()).toBe(0);
  });

  test("a request names its limit; other failures pass unchanged", async () => {
    const fetchImpl = vi.fn(
      (_url: string, { signal }: { signal: AbortSignal }) =>
        new Promise<Response>((_, reject) => {
          signal.addEventListener("abort", () => reject(signal.reason));
        }),
    );
    const request = fetchWithTimeout("https://example.com", { timeoutMs: 5000, fetchImpl });
    const outcome = expect(request).rejects.toThrow(new TimeoutError("fetch: timed out after 5000ms"));
    await vi.advanceTimersByTimeAsync(5000);
    await outcome;
    const offline = new TypeError("Failed to fetch");
    await expect(
      fetchWithTimeout("https://example.com", { timeoutMs: 5000, fetchImpl: () => Promise.reject(offline) }),
    ).rejects.toBe(offline);
    expect(vi.getTimerCount()).toBe(0);
  });
});
