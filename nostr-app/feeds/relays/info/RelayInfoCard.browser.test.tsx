/*
 * Shows a relay card and a separate save menu in one favorites context whose actions are spies.
 * The test follows one signed-in reader through both menus and checks which lists count as holding
 * the relays, and what is written when a list is chosen. It also makes sure that using the star on
 * the card doesn't count as a press on the card.
 */
import "../../../ui/tokens.css";
import "../../../ui/base.css";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { FavoriteRelaysContext } from "../../../providers/contexts/FavoriteRelaysContext.ts";
import { ScreenSizeProvider } from "../../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../../providers/testProviders.tsx";
import { UserPreferencesProvider } from "../../../providers/UserPreferencesProvider.tsx";
import { createRelayInfoRecord } from "../../../services/relays/relayDocument.ts";
import { SaveRelayDropdown } from "../saving/SaveRelayDropdown.tsx";
import { RelayInfoCard } from "./RelayInfoCard.tsx";

/**
 * These have the closing slash of normalized addresses. The save menu below gets the first one
 * without it, and must still find it in the lists.
 */
const [ONE, TWO, OTHER] = ["wss://one.example/", "wss://two.example/", "wss://other.example/"] as const;
const doNothing = async () => true;

test("relays go where they are missing; a press on their star doesn't open the card", async () => {
  // The spies keep the answer of the function they wrap, so callers see a success while the
  // arguments are recorded.
  const calls = { addFavoriteRelays: vi.fn(doNothing), updateRelaySet: vi.fn(doNothing), openCard: vi.fn() };
  const { wrapper: Providers, page: account } = createTestProviders();
  await render(
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <Providers>
          <FavoriteRelaysContext
            value={{
              favoriteRelays: [ONE],
              relaySets: [
                { id: "both", name: "Harbour", relayUrls: [ONE, TWO] },
                { id: "half", name: "Garden", relayUrls: [OTHER, ONE] },
              ],
              addFavoriteRelays: calls.addFavoriteRelays,
              updateRelaySet: calls.updateRelaySet,
              deleteFavoriteRelays: doNothing,
              reorderFavoriteRelays: doNothing,
              createRelaySet: doNothing,
              addRelaySets: doNothing,
              deleteRelaySet: doNothing,
              reorderRelaySets: doNothing,
            }}
          >
            <RelayInfoCard
              relayInfo={createRelayInfoRecord(OTHER, { name: "Other", description: "A relay" })}
              users={Array.from({ length: 11 }, (_, index) => index.toString(16).repeat(64))}
              onClick={calls.openCard}
            />
            <SaveRelayDropdown urls={["wss://one.example", TWO, "no relay at all://"]} />
          </FavoriteRelaysContext>
        </Providers>
      </UserPreferencesProvider>
    </ScreenSizeProvider>,
  );
  // This checkLogin runs the action at once, so nothing waits for a login dialog.
  account.logIn({ pubkey: "a".repeat(64), checkLogin: async (action) => action?.() });
  // Eleven users were given, each with a distinct key of 64 hex digits; the one beyond those drawn
  // is only counted.
  await expect.element(page.getByText("+1")).toBeVisible();

  // The card and the save menu each have a button of this name. They match in document order: 0 is
  // the card's, 1 the menu's.
  const stars = page.getByRole("button", { name: "Save to ..." });
  await userEvent.click(stars.nth(0));
  // The card's relay is in Garden but not in Harbour.
  await expect.element(page.getByRole("menuitemcheckbox", { name: "Harbour" })).not.toBeChecked();
  // Closes the first menu, so that the names looked up later match the items of the second one
  // only.
  await userEvent.keyboard("{Escape}");
  // Opening and closing the menu must not reach the click handler of the card around it.
  expect(calls.openCard).not.toHaveBeenCalled();

  // Harbour holds both usable addresses, which is enough to count as saved, though the favorites
  // have only the first. The third, which is no address, must be ignored, or no list could ever be
  // complete.
  await expect.element(stars.nth(1)).toHaveAttribute("data-saved");
  await userEvent.click(stars.nth(1));
  await expect.element(page.getByRole("menuitemcheckbox", { name: "Harbour" })).toBeChecked();
  await userEvent.click(page.getByRole("menuitemcheckbox", { name: "Garden" }));
  // Garden had the first relay already, so only the second is added, at the end. The set is passed
  // whole, with its id, name and earlier order kept.
  expect(calls.updateRelaySet).toHaveBeenCalledWith({
    id: "half",
    name: "Garden",
    relayUrls: [OTHER, ONE, TWO],
  });
  // The menu stays open after a choice, so the star needn't be pressed again.
  await userEvent.click(page.getByRole("menuitemcheckbox", { name: "Favorite" }));
  // Unlike the set, the favorites are handed every usable address, even the one they already
  // contain, in normalized form.
  expect(calls.addFavoriteRelays).toHaveBeenCalledWith([ONE, TWO]);
});
