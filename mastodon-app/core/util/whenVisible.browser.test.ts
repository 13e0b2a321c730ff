import { afterEach, expect, it, vi } from "vitest";
import { whenVisible } from "./whenVisible.ts";

afterEach(() => {
  Reflect.deleteProperty(document, "prerendering");
  vi.restoreAllMocks();
});

it("a page that was drawn in advance counts as seen once it has the storage of its tab", () => {
  const visibility = vi.spyOn(document, "visibilityState", "get").mockReturnValue("hidden");
  const setInAdvance = (value: boolean) =>
    Object.defineProperty(document, "prerendering", { value, configurable: true });
  setInAdvance(true);
  const run = vi.fn();
  whenVisible(run);
  // In this order Chromium tells of it.
  visibility.mockReturnValue("visible");
  document.dispatchEvent(new Event("visibilitychange"));
  expect(run).not.toHaveBeenCalled();
  setInAdvance(false);
  document.dispatchEvent(new Event("prerenderingchange"));
  document.dispatchEvent(new Event("visibilitychange"));
  expect(run).toHaveBeenCalledOnce();
});
