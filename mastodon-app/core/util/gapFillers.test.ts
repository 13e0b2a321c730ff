import { beforeAll, expect, it, vi } from "vitest";

beforeAll(async () => {
  // As in a web view that has none of them.
  Object.assign(AbortSignal, { any: undefined, timeout: undefined });
  Object.assign(URL, { parse: undefined });
  await import("./gapFillers.ts");
});

it("ends a wait after its time", () => {
  vi.useFakeTimers();
  const signal = AbortSignal.timeout(50);
  vi.advanceTimersByTime(49);
  expect(signal.aborted).toBe(false);
  vi.advanceTimersByTime(1);
  expect(signal.reason).toMatchObject({ name: "TimeoutError" });
  vi.useRealTimers();
});

it("joins signals: the first to abort gives the reason", () => {
  const [early, late] = [new AbortController(), new AbortController()];
  const joined = AbortSignal.any([late.signal, early.signal]);
  expect(joined.aborted).toBe(false);
  early.abort("early");
  late.abort("late");
  expect(joined.reason).toBe("early");
  expect(AbortSignal.any([joined]).reason).toBe("early");
});

it("reads addresses without throwing", () => {
  expect(URL.parse("../b", "https://a.example/x/y")?.href).toBe("https://a.example/b");
  expect(URL.parse("../b")).toBeNull();
});
