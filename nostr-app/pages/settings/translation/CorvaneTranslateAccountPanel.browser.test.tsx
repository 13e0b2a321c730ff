import "../../../ui/tokens.css";
import "../../../ui/base.css";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { addCatalogue, setLanguage } from "../../../i18n/catalogues.ts";
import { catalogueLoaders } from "../../../i18n/uiLanguages.ts";
import { createTestProviders } from "../../../providers/testProviders.tsx";
import { toast } from "../../../providers/toast.ts";
import { corvaneTranslateService } from "../../../services/singletons.ts";
import type { TranslationAccount } from "../../../services/translation/corvaneTranslateService.ts";
import { CorvaneTranslateAccountPanel } from "./CorvaneTranslateAccountPanel.tsx";
import { CorvaneTranslateAccountProvider } from "./CorvaneTranslateAccountProvider.tsx";

afterEach(() => vi.restoreAllMocks());

const [ada, ben] = ["a".repeat(64), "b".repeat(64)];
const createAccount = (pubkey: string, balance: number): TranslationAccount => ({
  pubkey,
  balance,
  api_key: `key of ${pubkey[0]}`,
});

async function draw() {
  const { page: account, wrapper } = createTestProviders();
  await render(
    <CorvaneTranslateAccountProvider>
      <CorvaneTranslateAccountPanel />
    </CorvaneTranslateAccountProvider>,
    { wrapper },
  );
  return (pubkey: string) => account.logIn({ pubkey });
}

test("a balance that comes after a change of account takes nothing from the present one", async () => {
  const slow = Promise.withResolvers<TranslationAccount>();
  const ask = vi.spyOn(corvaneTranslateService, "getAccount").mockReturnValueOnce(slow.promise);
  const logIn = await draw();
  logIn(ada);
  await vi.waitFor(() => expect(ask).toHaveBeenCalledOnce());
  ask.mockResolvedValueOnce(createAccount(ben, 222));
  logIn(ben);
  await expect.element(page.getByText("222")).toBeVisible();
  slow.resolve(createAccount(ada, 111));
  await slow.promise;
  await userEvent.click(page.getByRole("button", { name: "Show: API key" }));
  await expect.element(page.getByText("222")).toBeVisible();
  await expect.element(page.getByLabelText("API key", { exact: true })).toHaveValue("key of b");
});

test("a key that was reset is hidden again, and its question closes", async () => {
  vi.spyOn(corvaneTranslateService, "getAccount").mockResolvedValue(createAccount(ada, 1));
  vi.spyOn(corvaneTranslateService, "regenerateApiKey").mockResolvedValue("another key");
  const logIn = await draw();
  logIn(ada);
  const field = page.getByLabelText("API key", { exact: true });
  await expect.element(field).toHaveValue("key of a");
  await userEvent.click(page.getByRole("button", { name: "Show: API key" }));
  await userEvent.click(page.getByRole("button", { name: "Reset API key" }));
  await userEvent.click(page.getByRole("dialog").getByRole("button", { name: "Reset API key" }));
  await expect.element(field).toHaveValue("another key");
  await expect.element(field).toHaveAttribute("type", "password");
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
});

test("a balance that could not be asked for comes once the network is back", async () => {
  const ask = vi.spyOn(corvaneTranslateService, "getAccount").mockRejectedValueOnce(new Error("Offline"));
  const showError = vi.spyOn(toast, "error").mockReturnValue(0);
  addCatalogue("de", (await catalogueLoaders.de?.()) ?? {});
  setLanguage("de");
  onTestFinished(() => setLanguage("en"));
  const logIn = await draw();
  logIn(ada);
  await expect.poll(() => showError.mock.calls[0]?.[0]).toMatch(/konnte nicht abgerufen werden: Offline$/);
  setLanguage("en");
  await expect.element(page.getByText("… characters")).toBeVisible();
  ask.mockResolvedValue(createAccount(ada, 333));
  window.dispatchEvent(new Event("online"));
  await expect.element(page.getByText("333")).toBeVisible();
});

test.each(["۲۵۰۰", "2500"])(
  "an amount to top up may be typed in the digits of any keyboard: %s",
  async (typed) => {
    vi.spyOn(corvaneTranslateService, "getAccount").mockResolvedValue(createAccount(ada, 1));
    const logIn = await draw();
    logIn(ada);
    await userEvent.fill(page.getByRole("textbox", { name: "Custom amount" }), typed);
    await expect.element(page.getByRole("button", { name: "Top up 2,500 sats" })).toBeEnabled();
  },
);
