/*
 * Runs the wait on fake timers, once with a slow list and once with a slow part above it.
 */
import { expect, it, onTestFinished, vi } from "vitest";
import { waitForAbove } from "./waitForAbove.ts";

it("waits as long as the list itself is on its way, and a second more", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const list = new Promise((resolve) => setTimeout(resolve, 5000));
  const isReady = vi.fn();
  void waitForAbove(new Promise(() => {}), list).then(isReady);
  // The list comes at 5000 ms and patience adds 1000, so 5900 is still too early and 6100 is past
  // the end.
  await vi.advanceTimersByTimeAsync(5900);
  expect(isReady).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(200);
  expect(isReady).toHaveBeenCalled();

  const isReadyAtOnce = vi.fn();
  void waitForAbove(Promise.resolve(), new Promise(() => {})).then(isReadyAtOnce);
  await vi.advanceTimersByTimeAsync(0);
  expect(isReadyAtOnce).toHaveBeenCalled();
});
