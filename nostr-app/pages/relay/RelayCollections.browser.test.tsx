/*
 * Checks that the page gives advice instead of staying blank when there are no collections to
 * show.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { relayInfoService } from "../../services/singletons.ts";
import { RelayCollections } from "./RelayCollections.tsx";

test("who looks for relays when the collections can't be fetched doesn't see an empty page", async () => {
  // The failed fetch is played by an empty list, not by a rejected promise.
  const fetching = vi.spyOn(relayInfoService, "getAwesomeRelayCollections").mockResolvedValue([]);
  onTestFinished(() => fetching.mockRestore());
  await render(<RelayCollections />, createTestProviders());
  // This text needs the recommended relays to be empty too, so the test relies on a language that
  // has none.
  await expect.element(page.getByText("Try again later or check your connection")).toBeVisible();
});
