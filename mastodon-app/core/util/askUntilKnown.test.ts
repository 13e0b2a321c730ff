import { afterEach, beforeEach, expect, test, vi } from "vitest";

const page = new EventTarget();
vi.stubGlobal("window", page);
const { askUntilKnown } = await import("./askUntilKnown.ts");

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const comeOnline = () => page.dispatchEvent(new Event("online"));
const createQuestion = (failures: number) =>
  vi.fn(async () => {
    if (failures-- > 0) throw new TypeError("Failed to fetch");
  });

test("a device that says too early that it is online is asked once more", async () => {
  const ask = createQuestion(2);
  askUntilKnown(ask);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(ask).toHaveBeenCalledTimes(1);
  comeOnline();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(ask).toHaveBeenCalledTimes(3);
  comeOnline();
  expect(ask).toHaveBeenCalledTimes(3);
});

test("nobody is asked for what is no longer wanted", async () => {
  const ask = createQuestion(9);
  const stop = askUntilKnown(ask);
  await vi.advanceTimersByTimeAsync(0);
  comeOnline();
  stop();
  await vi.advanceTimersByTimeAsync(60_000);
  comeOnline();
  expect(ask).toHaveBeenCalledTimes(2);
});
