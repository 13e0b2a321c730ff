/*
 * Tests when the question about too many relays comes, when it holds back and how long each answer
 * lasts. Each test draws the prompt among test providers and then logs in an account with a
 * made-up relay list, as if the list had just arrived. The last test draws it anew in each
 * language to see whether the answers fit.
 */
import "../../ui/tokens.css";
import "../../ui/base.css";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { addCatalogue, setLanguage } from "../../i18n/catalogues.ts";
import { catalogueLoaders } from "../../i18n/uiLanguages.ts";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { parseRelayList } from "../../services/events/relayList.ts";
import { localStorageService } from "../../services/singletons.ts";
import { SecondaryPageContext } from "../../ui/navigation/SecondaryPageContext.ts";
import { modalManager } from "../../ui/overlays/modalManager.ts";
import { OptimizeRelaySettingsPrompt } from "./OptimizeRelaySettingsPrompt.tsx";

// One test answers "Don't remind me again", which is stored outside the component and would
// silence the prompt in the tests after it.
beforeEach(() => localStorageService.setDismissedTooManyRelaysAlert(false));
afterEach(async () => {
  setLanguage("en");
  document.documentElement.removeAttribute("style");
  await page.viewport(1280, 800);
});

function listRelays(readCount: number, writeCount: number, name = "relay") {
  // Both markers count from place 0, so the same addresses come up as read and as write relays: 6
  // and 1 give relay0 to relay5 for reading and relay0 again for writing.
  const list = (count: number, marker: string) =>
    Array.from({ length: count }, (_, place) => ["r", `wss://${name}${place}.example/`, marker]);
  return parseRelayList({ tags: [...list(readCount, "read"), ...list(writeCount, "write")] });
}

async function draw() {
  const push = vi.fn();
  const { wrapper: Providers, page: account } = createTestProviders();
  const { unmount } = await render(
    <ScreenSizeProvider>
      <Providers>
        <SecondaryPageContext value={{ push, pop: () => {} }}>
          <OptimizeRelaySettingsPrompt />
        </SecondaryPageContext>
      </Providers>
    </ScreenSizeProvider>,
  );
  /** Ends once the list is drawn. */
  async function showList(...[readCount, writeCount, name]: Parameters<typeof listRelays>) {
    account.logIn({ relayList: listRelays(readCount, writeCount, name) });
    // Two frames give a prompt that opens at once the time to be there. Without them a check that
    // nothing is asked could pass too early.
    await new Promise(requestAnimationFrame);
    await new Promise(requestAnimationFrame);
  }
  return { push, showList, unmount };
}

const question = page.getByRole("heading", { name: "Optimize Relay Settings" });

// Five of a kind is still accepted and the sixth brings the question, for reading and writing
// alike.
test.each([
  [5, 5, 0],
  [6, 1, 1],
  [1, 6, 1],
  // Others use the default relays then, which are few.
  [20, 20, 1],
])("%i relays to read and %i to write: %i questions", async (readCount, writeCount, count) => {
  const { showList } = await draw();
  await showList(readCount, writeCount);
  await expect.poll(() => page.getByRole("alertdialog").all().length).toBe(count);
});

test("whoever is writing when the list comes is asked afterwards", async () => {
  const field = document.body.appendChild(document.createElement("textarea"));
  onTestFinished(() => field.remove());
  const { showList } = await draw();
  // The focused field holds the prompt back. If it opened anyway, it would take the focus and "at
  // eight" would not reach the field. After the blur the prompt comes with its next look, within
  // about a second.
  field.focus();
  await userEvent.keyboard("Soup ");
  await showList(6, 6);
  await userEvent.keyboard("at eight");
  expect(field.value).toBe("Soup at eight");
  field.blur();
  await expect.element(question).toBeVisible();
});

test.each([390, 1280])("%i px wide: each answer holds as long as it says", async (width) => {
  await page.viewport(width, 800);
  const { push, showList } = await draw();
  // Counts the registered modals as well as the headings, since the prompt does not open while
  // another modal is registered.
  const isGone = () => expect.poll(() => modalManager.modals.length + question.all().length).toBe(0);

  await showList(6, 6);
  await userEvent.click(page.getByRole("button", { name: "Maybe Later" }));
  await isGone();
  // The same list, fetched once more.
  await showList(6, 6);
  await isGone();

  // Seven and one make another list than six and six, so "Maybe Later" no longer covers it.
  await showList(7, 1);
  await userEvent.click(page.getByRole("button", { name: "Optimize Now" }));
  expect(push).toHaveBeenCalledExactlyOnceWith("/settings/relays#mailbox");
  await isGone();

  await showList(8, 1);
  await userEvent.click(page.getByRole("button", { name: "Don't remind me again" }));
  await isGone();
  // Other addresses and other counts: only the stored answer can keep the question away here.
  await showList(9, 9, "other");
  await isGone();
});

test.each([
  [1280, "100%"],
  [320, "200%"],
])("%i px wide, text at %s: the answers have room in every language", async (width, fontSize) => {
  await page.viewport(width, 800);
  document.documentElement.style.fontSize = fontSize;
  for (const [language, load] of Object.entries(catalogueLoaders)) {
    addCatalogue(language, await load());
    setLanguage(language);
    const { showList, unmount } = await draw();
    await showList(6, 6);
    const panel = document.querySelector("[role=dialog], [role=alertdialog]");
    // A panel whose content is wider than itself has a larger scrollWidth than clientWidth. The
    // language stands in both arrays so that a failure names it.
    expect([language, panel?.scrollWidth]).toEqual([language, panel?.clientWidth]);
    await unmount();
  }
});
