/*
 * Checks in a browser what the loaders do when code comes late, fails or is cut off. The tests
 * hold promises open to fix the order of events, and take a call of the mocked afterLockedWork as
 * the sign that a reload has been set going. Globals, storage and spies outlive a test, so several
 * tests reset them.
 */
import { expect, test, vi } from "vitest";
import { afterLockedWork } from "../pageLife/tabLock.ts";
import { loadForPress, loadModule, offerFromModule, withModule } from "./loadModule.ts";

vi.mock("../pageLife/tabLock.ts", () => ({ afterLockedWork: vi.fn() }));

test("a sheet that nobody has asked for gives way to a press whose code comes later", async () => {
  const offered = Promise.withResolvers<string>();
  const asked = Promise.withResolvers<string>();
  const open = vi.fn();
  const offering = offerFromModule(() => offered.promise, open);
  // The order matters: the offer notes the count of presses as soon as it is called, and this
  // press then raises it. When the greeting arrives the two numbers differ, so it is dropped.
  const opening = withModule(() => asked.promise, open);
  offered.resolve("greeting");
  await offering;
  asked.resolve("invitation");
  await opening;
  expect(open.mock.calls).toEqual([["invitation"]]);

  // No press has come since this offer began, so the sheet opens.
  await offerFromModule(async () => "greeting", open);
  expect(open).toHaveBeenLastCalledWith("greeting");
});

test("what nobody has asked for is fetched once no cut of the network can lose it", async () => {
  const arrived = Promise.withResolvers<void>();
  globalThis.allModules = arrived.promise;
  const load = vi.fn(async () => "greeting");
  const offering = offerFromModule(load, vi.fn());
  await Promise.resolve();
  expect(load).not.toHaveBeenCalled();
  arrived.resolve();
  await offering;
  expect(load).toHaveBeenCalledOnce();
  globalThis.allModules = undefined;
});

// Neither text ends in an address, so loadModule can't ask again under another one and the
// TypeError reaches reloadForModule.
test.each(["Importing a module script failed.", "'text/html' is not a valid JavaScript MIME type."])(
  "code that a new release has taken away comes with a new page, whatever the browser calls it: %s",
  async (words) => {
    sessionStorage.clear();
    // An empty Response has status 200, which passes for a server that answers.
    vi.spyOn(window, "fetch").mockResolvedValue(new Response());
    // Not awaited, because the promise rejects only after the wait of five seconds that follows
    // the reload; the catch takes that late rejection.
    void loadForPress(() => Promise.reject(new TypeError(words))).catch(() => {});
    await vi.waitFor(() => expect(afterLockedWork).toHaveBeenCalled());
    vi.mocked(afterLockedWork).mockClear();
  },
);

test.each([
  ["as the next page came", 0],
  ["as a link was pressed, long before the next page came", 600],
])("code that Safari has cut off %s comes once its user is back", async (_, leftAfterMs) => {
  vi.spyOn(navigator, "vendor", "get").mockReturnValue("Apple Computer, Inc.");
  const reading = vi.spyOn(Blob.prototype, "text");
  if (leftAfterMs) reading.mockRejectedValue(new DOMException("The I/O read operation failed."));
  const left = Promise.withResolvers<void>();
  const load = vi.fn(async () => "screen");
  // Only the first call fails. The second falls back to the function above and brings the screen.
  load.mockImplementationOnce(async () => {
    setTimeout(() => {
      reading.mockRestore();
      window.dispatchEvent(new Event("pagehide"));
      left.resolve();
    }, leftAfterMs);
    throw new TypeError("Importing a module script failed.");
  });
  const loading = loadModule(load);
  await left.promise;
  // Still one call: nothing is tried again until pageshow tells that the user is back.
  expect(load).toHaveBeenCalledOnce();
  window.dispatchEvent(new Event("pageshow"));
  expect(await loading).toBe("screen");
  vi.restoreAllMocks();
});
