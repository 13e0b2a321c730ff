/*
 * Renders the relay's page in a box as wide as a phone, with the info service replaced by a fixed
 * answer, and checks that a long address stays inside the box.
 */
import "../../../ui/tokens.css";
import "../../../ui/base.css";
import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { FavoriteRelaysContext } from "../../../providers/contexts/FavoriteRelaysContext.ts";
import { ScreenSizeProvider } from "../../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../../providers/testProviders.tsx";
import { UserPreferencesProvider } from "../../../providers/UserPreferencesProvider.tsx";
import { createRelayInfoRecord } from "../../../services/relays/relayDocument.ts";
import { relayInfoService } from "../../../services/singletons.ts";
import { RelayInfo } from "./RelayInfo.tsx";

/**
 * Stands in for all the context's actions, none of which this test is about.
 */
const doNothing = async () => true;

test("the address of a relay that has one for each reader is read to its end on a phone", async () => {
  // "npub1" and 58 more characters make a run of 63 without a natural place to break, which would
  // stick out of a narrow box if the styles didn't wrap it.
  const url = `wss://filter.example/npub1${"q".repeat(58)}?broadcast=true`;
  // Has to be in place before rendering, because the component asks for the info as soon as it is
  // mounted. The record names no operator, contact or software.
  vi.spyOn(relayInfoService, "getRelayInfo").mockResolvedValue(
    createRelayInfoRecord(url, { name: "Filter" }),
  );
  const { wrapper } = createTestProviders();
  const { container, getByRole } = await render(
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <FavoriteRelaysContext
          value={{
            favoriteRelays: [],
            relaySets: [],
            addFavoriteRelays: doNothing,
            updateRelaySet: doNothing,
            deleteFavoriteRelays: doNothing,
            reorderFavoriteRelays: doNothing,
            createRelaySet: doNothing,
            addRelaySets: doNothing,
            deleteRelaySet: doNothing,
            reorderRelaySets: doNothing,
          }}
        >
          <div style={{ width: 390 }}>
            <RelayInfo url={url} />
          </div>
        </FavoriteRelaysContext>
      </UserPreferencesProvider>
    </ScreenSizeProvider>,
    { wrapper },
  );
  // Names match as substrings, so the end of the address is enough to find the homepage link.
  const address = getByRole("link", { name: "broadcast=true" });
  await expect.element(address).toBeVisible();
  // An element counts as visible even when it overflows its box, so the edges are compared too.
  // The limit is taken from the container's left edge, as it need not start at the page's zero.
  const { left } = container.getBoundingClientRect();
  expect(address.element().getBoundingClientRect().right).toBeLessThanOrEqual(left + 390);
});
