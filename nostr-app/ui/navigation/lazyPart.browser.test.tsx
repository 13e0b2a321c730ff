/*
 * Lets the first fetch of a part fail and the next succeed, with an `online` event between them.
 */
import { Suspense } from "react";
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { lazyPart } from "./lazyPart.tsx";

test("a part whose code could not be fetched comes once the network is back", async () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  const fetchPart = vi.fn().mockRejectedValueOnce(new TypeError("Failed to fetch"));
  fetchPart.mockResolvedValue(() => <p>Another device asks</p>);
  const Part = lazyPart(fetchPart);
  await render(
    <Suspense>
      <Part />
    </Suspense>,
  );
  // The logged error shows that the first fetch has failed. An event sent earlier could pass
  // before anything waits for it.
  await vi.waitFor(() => expect(log).toHaveBeenCalled());
  window.dispatchEvent(new Event("online"));
  await expect.element(page.getByText("Another device asks")).toBeVisible();
});
