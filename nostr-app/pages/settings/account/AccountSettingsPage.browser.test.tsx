import "../../../ui/tokens.css";
import "../../../ui/base.css";
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import type { NostrValue } from "../../../providers/contexts/NostrContext.ts";
import { ScreenSizeProvider } from "../../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../../providers/testProviders.tsx";
import { UserPreferencesProvider } from "../../../providers/UserPreferencesProvider.tsx";
import type { Account, SignerType } from "../../../services/settings/account.ts";
import { localStorageService } from "../../../services/singletons.ts";
import { SecondaryPageContext } from "../../../ui/navigation/SecondaryPageContext.ts";
import { AccountSettingsPage } from "./AccountSettingsPage.tsx";

afterEach(() => vi.restoreAllMocks());

const PUBKEY = "a".repeat(64);

async function draw() {
  const { page: account, wrapper: Providers } = createTestProviders();
  let stored: Account | undefined;
  vi.spyOn(localStorageService, "findAccount").mockImplementation(() => stored);
  await render(
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <Providers>
          <SecondaryPageContext value={{ push: () => {}, pop: () => {} }}>
            <AccountSettingsPage ref={null} index={0} />
          </SecondaryPageContext>
        </Providers>
      </UserPreferencesProvider>
    </ScreenSizeProvider>,
  );
  return (signerType: SignerType, keys: Partial<NostrValue> = {}, central?: string) => {
    const pointer = { pubkey: PUBKEY, signerType };
    stored = { ...pointer, ...(central && { zirarazuruvCentral: central }) };
    account.logIn({ pubkey: PUBKEY, account: pointer, ...keys });
  };
}
/** All that can be pressed but the way back, which bears the page's title. */
const getRows = () =>
  page
    .getByRole("button")
    .all()
    .map((row) => row.element().textContent)
    .filter((text) => text && text !== "Account");

test("each kind of account is offered what it can do with its key", async () => {
  const logIn = await draw();
  await expect.poll(getRows).toEqual(["Login"]);
  logIn("nsec", { nsec: "nsec1secret" });
  await expect.poll(getRows).toEqual(["Copy private key (nsec)", "Link Google account"]);
  logIn("ncryptsec", { ncryptsec: "ncryptsec1secret" });
  await expect.poll(getRows).toEqual(["Copy private key (ncryptsec)", "Link Google account"]);
  logIn("bunker", {}, "https://central.example");
  await expect.poll(getRows).toEqual(["Export private key (nsec)", "Disconnect from central server"]);
  logIn("bunker");
  await expect.poll(getRows).toEqual([]);
  expect(document.body.textContent).not.toContain("secret");
});

test("a dialog stays to its last step when it has changed the account under it", async () => {
  const logIn = await draw();
  logIn("nsec", { nsec: "nsec1secret" });
  await userEvent.click(page.getByRole("button", { name: "Link Google account" }));
  const next = page.getByRole("button", { name: "Continue with Google" });
  await expect.element(next).toBeVisible();
  logIn("bunker", {}, "https://central.example");
  await expect.element(page.getByText("Central server", { exact: true }).first()).toBeInTheDocument();
  await expect.element(next).toBeVisible();
});
