import { afterEach, expect, test, vi } from "vitest";
import { askUntilKnown } from "./askUntilKnown.ts";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("a network that says too early that it is back is asked once more, and no longer than wanted", async () => {
  vi.useFakeTimers();
  const page = new EventTarget();
  vi.stubGlobal("addEventListener", page.addEventListener.bind(page));
  vi.stubGlobal("removeEventListener", page.removeEventListener.bind(page));
  const ask = vi.fn(async () => {});
  ask
    .mockRejectedValueOnce(new TypeError("Failed to fetch"))
    .mockRejectedValueOnce(new TypeError("Failed to fetch"));
  const stop = askUntilKnown(ask);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(ask).toHaveBeenCalledTimes(1);
  page.dispatchEvent(new Event("online"));
  await vi.advanceTimersByTimeAsync(60_000);
  expect(ask).toHaveBeenCalledTimes(3);

  ask.mockRejectedValue(new TypeError("Failed to fetch"));
  stop();
  const stopNext = askUntilKnown(ask);
  await vi.advanceTimersByTimeAsync(0);
  page.dispatchEvent(new Event("online"));
  stopNext();
  page.dispatchEvent(new Event("online"));
  await vi.advanceTimersByTimeAsync(60_000);
  expect(ask).toHaveBeenCalledTimes(5);
});
