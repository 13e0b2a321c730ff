/*
 * Checks that an empty list of friends' favourite relays is explained differently when relays kept
 * silent than when there was nothing to find.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { noteSilence } from "../../services/relays/silence.ts";
import { clientService } from "../../services/singletons.ts";
import { FollowingFavoriteRelays } from "./FollowingFavoriteRelays.tsx";

// Both rows return the same empty list. They differ only in whether silence is noted while the
// fetch runs.
test.each([
  ["Try again later", noteSilence],
  ["no relays found", () => {}],
])("without favourites of friends the page says %j", async (words, answer) => {
  const fetching = vi.spyOn(clientService, "fetchFollowingFavoriteRelays").mockImplementation(async () => {
    answer();
    return [];
  });
  onTestFinished(() => fetching.mockRestore());
  const { page, wrapper } = createTestProviders();
  const { container } = await render(<FollowingFavoriteRelays />, { wrapper });
  // The lookup goes by the reader's public key, so it has nothing to look up before this login.
  page.logIn({ pubkey: "a".repeat(64) });
  await expect.poll(() => container.textContent).toContain(words);
});
