import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { serialThrottle } from "./serialThrottle.ts";

beforeEach(() => {
  vi.useFakeTimers({ now: 0 });
});
afterEach(() => {
  vi.useRealTimers();
});

it("runs calls one interval apart, also after one that throws", () => {
  const runs: [name: string, atMs: number][] = [];
  const call = serialThrottle((name: string) => {
    runs.push([name, Date.now()]);
    if (name === "b") throw new Error("b fails");
  }, 100);
  for (const name of ["a", "b", "c"]) call(name);
  vi.advanceTimersByTime(199);
  expect(() => vi.advanceTimersByTime(1)).toThrow("b fails");
  vi.advanceTimersByTime(300);
  call("d");
  vi.advanceTimersByTime(99);
  expect(runs).toEqual([
    ["a", 100],
    ["b", 200],
    ["c", 300],
  ]);
  vi.advanceTimersByTime(1);
  expect(runs.at(-1)).toEqual(["d", 600]);
});
