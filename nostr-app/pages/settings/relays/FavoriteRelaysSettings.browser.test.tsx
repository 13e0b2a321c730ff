/*
 * Draws the favorite relays settings in Russian at two phone widths and measures whether the names
 * of two relay sets fit. The context is filled by hand with actions that just give true, so the
 * sets come from the test itself.
 */
import "../../../ui/tokens.css";
import "../../../ui/base.css";
import { expect, onTestFinished, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { changeLanguage } from "../../../i18n/interfaceLanguage.ts";
import { FavoriteRelaysContext } from "../../../providers/contexts/FavoriteRelaysContext.ts";
import { ScreenSizeProvider } from "../../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../../providers/testProviders.tsx";
import { FavoriteRelaysSettings } from "./FavoriteRelaysSettings.tsx";
import "./relaySettings.css";

const save = async () => true;
const ACTIONS = {
  addFavoriteRelays: save,
  deleteFavoriteRelays: save,
  reorderFavoriteRelays: save,
  createRelaySet: save,
  addRelaySets: save,
  deleteRelaySet: save,
  updateRelaySet: save,
  reorderRelaySets: save,
};

test.each([320, 360])(
  "on a phone of %i px relay sets can be told apart, also where the words beside them are long",
  async (width) => {
    await page.viewport(width, 800);
    // Registered before the language changes, so English comes back even if a later step fails.
    onTestFinished(() => changeLanguage("en"));
    await changeLanguage("ru");
    const relayUrls = ["wss://a.example/", "wss://b.example/"];
    // Both names begin alike: cut off after the first word, they would read the same.
    const relaySets = ["News north", "News south"].map((name) => ({ id: name, name, relayUrls }));
    const { wrapper } = createTestProviders();
    await render(
      <ScreenSizeProvider>
        <FavoriteRelaysContext value={{ favoriteRelays: [], relaySets, ...ACTIONS }}>
          <FavoriteRelaysSettings />
        </FavoriteRelaysContext>
      </ScreenSizeProvider>,
      { wrapper },
    );
    for (const { name } of relaySets) {
      const title = page.getByText(name);
      await expect.element(title).toBeVisible();
      const { scrollWidth, clientWidth, scrollHeight, clientHeight } = title.element();
      // A scroll size above the client size means that text is cut off or spills over, so both
      // directions must be equal.
      expect([scrollWidth, scrollHeight]).toEqual([clientWidth, clientHeight]);
    }
  },
);
