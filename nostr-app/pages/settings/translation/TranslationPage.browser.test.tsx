import { afterEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ScreenSizeProvider } from "../../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../../providers/testProviders.tsx";
import { UserPreferencesProvider } from "../../../providers/UserPreferencesProvider.tsx";
import { CurrentIndexContext, SecondaryPageContext } from "../../../ui/navigation/SecondaryPageContext.ts";
import { TranslationPage } from "./TranslationPage.tsx";

afterEach(() => localStorage.clear());

const PAGES = { push: () => {}, pop: () => {} };

test("the user's own server is still known after a look at the makers' service, and its key is no setting", async () => {
  await render(
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <SecondaryPageContext value={PAGES}>
          <CurrentIndexContext value={0}>
            <TranslationPage ref={null} index={0} />
          </CurrentIndexContext>
        </SecondaryPageContext>
      </UserPreferencesProvider>
    </ScreenSizeProvider>,
    { wrapper: createTestProviders().wrapper },
  );
  const address = page.getByLabelText("Service address");
  const key = page.getByLabelText("API key", { exact: true });
  async function choose(service: string) {
    await userEvent.click(page.getByRole("combobox", { name: "Service" }));
    await userEvent.click(page.getByRole("option", { name: service }));
  }
  await choose("LibreTranslate");
  await userEvent.fill(address, "https://words.example");
  await userEvent.fill(key, "open sesame");
  await choose("Corvane");
  await expect.element(address).not.toBeInTheDocument();
  await choose("LibreTranslate");
  await expect.element(address).toHaveValue("https://words.example");
  await expect.element(key).toHaveValue("open sesame");
  expect(JSON.stringify({ ...localStorage })).not.toContain("open sesame");
  await userEvent.clear(key);
  await choose("Corvane");
  await choose("LibreTranslate");
  await expect.element(key).toHaveValue("");
});
