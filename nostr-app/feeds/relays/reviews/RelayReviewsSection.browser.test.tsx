/*
 * Renders the section against a stubbed client that never returns reviews, and checks that an
 * empty result reads differently when a relay has answered and when none has.
 */
import { afterEach, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { createTestProviders } from "../../../providers/testProviders.tsx";
import { clientService } from "../../../services/singletons.ts";
import { RelayReviewsSection } from "./RelayReviewsSection.tsx";

afterEach(() => void vi.restoreAllMocks());

test.each([
  ["silent relays don't say that there are none", false, 0],
  ["relays that answer do", true, 1],
])("of reviews nobody counts what was not told: %s", async (_name, isAnswering, count) => {
  // Both cases return an empty list; `onanswer` alone tells them apart. Without it the lookup
  // fails, and the section asks to try again later.
  vi.spyOn(clientService, "fetchEvents").mockImplementation(async ([url = ""], _filter, options) => {
    if (isAnswering) options?.onanswer?.(url);
    return [];
  });
  const { wrapper } = createTestProviders();
  const screen = await render(<RelayReviewsSection relayUrl="wss://relay.example/" />, { wrapper });
  const words = isAnswering ? "No reviews yet" : "Try again later";
  await expect.element(screen.getByRole("status")).toHaveTextContent(words);
  // A count of zero may be shown after an answer, but has to be absent after silence.
  expect(screen.getByText("0 reviews").elements()).toHaveLength(count);
});
