import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createLoader } from "./loader.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function setUp() {
  const batches: string[][] = [];
  const loader = createLoader({
    loadEach: (keys: readonly string[]) => {
      batches.push([...keys]);
      return keys.map(async (key) => {
        if (key === "broken" && batches.length === 1) throw new Error("no answer");
        return key.toUpperCase();
      });
    },
    cacheSize: 10,
    getCacheKey: (key) => key,
    gatherFor: 50,
  });
  return { loader, batches };
}

test("keys are gathered and asked for once, and what is known waits for nobody", async () => {
  const { loader, batches } = setUp();
  const both = Promise.all([loader.load("a"), loader.load("b"), loader.load("a")]);
  await vi.advanceTimersByTimeAsync(50);
  expect(await both).toEqual(["A", "B", "A"]);
  // The clock stands still.
  expect(await loader.load("a")).toBe("A");
  loader.replace("c", "given");
  expect(await loader.load("c")).toBe("given");
  expect(batches).toEqual([["a", "b"]]);
});

test("a failure is asked for anew, and keys that come during a load are gathered again", async () => {
  const { loader, batches } = setUp();
  const failed = expect(loader.load("broken")).rejects.toThrow("no answer");
  await vi.advanceTimersByTimeAsync(50);
  await failed;
  const later = Promise.all([loader.load("broken"), loader.load("d")]);
  await vi.advanceTimersByTimeAsync(50);
  expect(await later).toEqual(["BROKEN", "D"]);
  expect(batches).toEqual([["broken"], ["broken", "d"]]);
});
