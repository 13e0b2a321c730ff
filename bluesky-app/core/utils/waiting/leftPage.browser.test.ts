import { expect, test, vi } from "vitest";
import { askAcrossLeaving } from "./leftPage.ts";

test("what was cut off when the page was left is asked for again once its user is back", async () => {
  const ask = vi.fn(async () => "posts");
  ask.mockImplementationOnce(async () => {
    setTimeout(() => window.dispatchEvent(new Event("pagehide")));
    throw new TypeError("Load failed");
  });
  const answer = askAcrossLeaving(ask, () => true);
  await new Promise((resolve) => window.addEventListener("pagehide", resolve, { once: true }));
  expect(ask).toHaveBeenCalledTimes(1);
  window.dispatchEvent(new Event("pageshow"));
  expect(await answer).toBe("posts");
  ask.mockRejectedValueOnce(new TypeError("Failed to fetch"));
  await expect(askAcrossLeaving(ask, () => true)).rejects.toThrow("Failed to fetch");
});
