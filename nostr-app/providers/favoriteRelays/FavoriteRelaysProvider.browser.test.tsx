/*
 * Follows one failing save through the provider, from the click to the error. Publishing hangs on
 * a promise that the test holds, so the loading message has time to appear; rejecting the promise
 * must then take that message away and show one error.
 */
import type { NostrEvent } from "nostr-tools/core";
import { expect, onTestFinished, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { useFavoriteRelays } from "../contexts/FavoriteRelaysContext.ts";
import { createTestProviders } from "../testProviders.tsx";
import { toast } from "../toast.ts";
import { FavoriteRelaysProvider } from "./FavoriteRelaysProvider.tsx";

/**
 * The action comes from the context, so it can only be called from a component inside the
 * provider.
 */
function NewSet() {
  const { createRelaySet } = useFavoriteRelays();
  return <button type="button" onClick={() => createRelaySet("Ports")} />;
}

test("while relays take their time a change says that it is being saved", async () => {
  const loading = vi.spyOn(toast, "loading").mockReturnValue("saving");
  const dismiss = vi.spyOn(toast, "dismiss").mockReturnValue();
  const error = vi.spyOn(toast, "error").mockReturnValue("failure");
  onTestFinished(() => void vi.restoreAllMocks());
  const { page, wrapper } = createTestProviders();
  const screen = await render(
    <FavoriteRelaysProvider>
      <NewSet />
    </FavoriteRelaysProvider>,
    { wrapper },
  );
  const answer = Promise.withResolvers<NostrEvent>();
  page.logIn({ pubkey: "a".repeat(64), publish: () => answer.promise });
  await screen.getByRole("button").click();
  // Polled, as the message need not be there yet when the click returns.
  await expect.poll(() => loading.mock.calls).toEqual([["Saving..."]]);
  expect(dismiss).not.toHaveBeenCalled();

  answer.reject(new Error("No relay has taken it"));
  await expect.poll(() => error.mock.calls.length).toBe(1);
  // "saving" is what the mocked `loading` returned, so this is the same message being dismissed.
  expect(dismiss).toHaveBeenCalledWith("saving");
});
