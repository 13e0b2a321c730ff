/*
 * Covers imports of code under three troubles: no network, a page left during the import, and a
 * browser that can't read its data any more. The last test calls goOnAfterLeaving directly and so
 * sees the bare TypeError, which fetchCode would wrap in words.
 */
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { fetchCode } from "./fetchCode.ts";
import { goOnAfterLeaving } from "./leftPage.ts";

afterEach(() => void vi.restoreAllMocks());

test("without a network code is asked for only where it lies on the device", async () => {
  vi.spyOn(navigator, "onLine", "get").mockReturnValue(false);
  const load = vi.fn(async () => "code");
  const ask = vi.spyOn(window, "fetch").mockRejectedValue(new TypeError("Failed to fetch"));
  await expect(fetchCode(load)).rejects.toThrow("Try again later or check your connection");
  expect(load).not.toHaveBeenCalled();
  // The browser still says it is offline, but the request before the import now succeeds, and that
  // is enough to run it.
  ask.mockResolvedValue(new Response());
  expect(await fetchCode(load)).toBe("code");
});

test("code that Safari has cut off as the page was left comes once its user is back", async () => {
  const load = vi.fn(async () => "code");
  const left = Promise.withResolvers<void>();
  load.mockImplementationOnce(async () => {
    window.dispatchEvent(new Event("pagehide"));
    left.resolve();
    throw new TypeError("Importing a module script failed.");
  });
  const fetching = fetchCode(load);
  // The import has to fail after pagehide before pageshow is sent; its second call then gives the
  // code.
  await left.promise;
  window.dispatchEvent(new Event("pageshow"));
  expect(await fetching).toBe("code");
});

test("a Safari that can read nothing any more leaves nobody waiting for ever", async () => {
  onTestFinished(() => void vi.useRealTimers());
  vi.useFakeTimers();
  vi.spyOn(navigator, "vendor", "get").mockReturnValue("Apple Computer, Inc.");
  vi.spyOn(Blob.prototype, "text").mockRejectedValue(new DOMException("Gone", "NotReadableError"));
  const settled = vi.fn();
  void goOnAfterLeaving(() => Promise.reject(new TypeError("Load failed"))).catch(settled);
  // After 30 seconds the failure is still held back; by 70 seconds in all it has to come through.
  await vi.advanceTimersByTimeAsync(30_000);
  expect(settled).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(40_000);
  expect(settled).toHaveBeenCalledExactlyOnceWith(expect.any(TypeError));
});
