/*
 * Runs the settings screen and the appearance screen in a browser, with mocked accounts, auth and
 * push service. openSettings builds these, opens the screen and waits until it is drawn; the tests
 * then click as a user would and look at the calls that came out and the text that appears.
 * Leaving and reloading are mocked because either would take the page away from under the test.
 * The hooks set up the environment before each test and clear the document and the recorded calls
 * after it.
 */
import "../../styles/base.css";
import "../../styles/buttons.css";
import "../../styles/bottom-sheet.css";
import "../../styles/menus-modals.css";
import "../../styles/layout.css";
import "../../styles/profile.css";
import "../../styles/settings.css";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { scrollLocks } from "../../core/page/scrollLocks.ts";
import { askBeforeLeaving } from "../../core/utils.ts";
import type { AccountEntry } from "../../network/auth.ts";
import { makeAccount } from "../../ui/testKit.ts";
import { openScreen, type ShownScreen } from "../shared/screenTestKit.ts";
import { settingsView } from "./settings.view.ts";
import { settingsAppearanceView } from "./settingsAppearance.view.ts";

/**
 * vi.mock is moved above the imports, so what its factories use must be made in vi.hoisted.
 * leaveTo returns a promise that never settles, like a page on its way out.
 */
const { showToast, leaveTo, reloadPage } = vi.hoisted(() => ({
  showToast: vi.fn(),
  leaveTo: vi.fn(() => new Promise(() => {})),
  reloadPage: vi.fn(async () => {}),
}));
vi.mock("../../core/page/toasts.ts", () => ({ showToast }));
// The rest of the module stays real, onStay included, which the first test needs to free the
// screen again.
vi.mock("../../core/pageLife/leavePage.ts", async (importOriginal) => ({
  ...(await importOriginal<object>()),
  leaveTo,
  reloadPage,
  redirectTo: leaveTo,
}));

const button = (name: string) => page.getByRole("button", { name, exact: true });
const rows = () => document.querySelectorAll(".settings-account").length;
/**
 * The members are spread last, so even an undefined handle replaces the default one.
 */
const entry = (name: string, members: Partial<AccountEntry> = {}) =>
  ({ did: `did:plc:${name}`, handle: `${name}.example`, needsReauth: false, ...members }) as AccountEntry;

let screen: ShownScreen | undefined;
beforeEach(() => {
  // The footer shows these two values, and the sign-out test looks for them.
  globalThis.env = { version: "1.2.3", gitCommit: "0123abcd" } as typeof env;
  scrollLocks.setContainerProvider(() => document.body);
  // Some tests provoke failures that the views log, which would clutter the output.
  vi.spyOn(console, "error").mockReturnValue();
  vi.spyOn(console, "warn").mockReturnValue();
});
// clearAllMocks forgets the calls but keeps the implementations, so leaveTo still never settles in
// the next test.
afterEach(() => {
  screen?.hide();
  vi.clearAllMocks();
  document.body.replaceChildren();
});

async function openSettings(others: AccountEntry[], { push = {}, ...members }: Record<string, unknown> = {}) {
  // listAccounts hands out a copy while removeAccount changes the original, so a removal shows
  // only after the list is asked for again.
  const stored = [entry("me"), ...others];
  const auth = {
    requireAuth: async () => ({ did: "did:plc:me" }),
    supportsMultipleAccounts: () => true,
    listAccounts: async () => [...stored],
    login: vi.fn(() => new Promise(() => {})),
    switchAccount: vi.fn(() => new Promise(() => {})),
    removeAccount: vi.fn(async (did: string) => {
      stored.splice(
        stored.findIndex((account) => account.did === did),
        1,
      );
    }),
    logout: vi.fn(async () => {}),
    ...members,
  };
  // slice(8) cuts off "did:plc:", so "did:plc:b" gets the profile made for "b".
  screen = await openScreen(settingsView, {
    api: { getProfiles: async (dids: string[]) => dids.map((did) => makeAccount(did.slice(8))) },
    context: { auth, pushNotificationService: push },
  });
  // The screen draws nothing until the other accounts are known, so this button marks the end of
  // that loading.
  await expect.element(button("Sign out")).toBeVisible();
  return auth;
}

test("seven other accounts stack five pictures, open as seven rows, and wait for the one that was chosen", async () => {
  const { switchAccount } = await openSettings("abcdefg".split("").map((name) => entry(name)));
  await expect.poll(() => document.querySelectorAll(".avatar-stack .avatar-image").length).toBe(5);
  await userEvent.click(button("Switch account"));
  await expect.poll(rows).toBe(7);
  // switchAccount never settles here, so the choice of b stays pending and the next three presses
  // must do nothing: no second call, no leaving, and the seven rows stay open.
  await userEvent.click(page.getByText("b.example"));
  await userEvent.click(page.getByText("c.example"));
  await userEvent.click(button("Add account"));
  await userEvent.click(button("Switch account"));
  expect(switchAccount.mock.calls).toEqual([["did:plc:b"]]);
  expect(leaveTo).not.toHaveBeenCalled();
  expect(rows()).toBe(7);
  // The browser brings the page back as it was left.
  window.dispatchEvent(new PageTransitionEvent("pageshow", { persisted: true }));
  // The persisted pageshow has ended the pending choice, so a press counts again.
  await userEvent.click(page.getByText("c.example"));
  expect(switchAccount).toHaveBeenLastCalledWith("did:plc:c");
});

test("an account that needs it signs in again, also without a stored name", async () => {
  // With no stored handle, the "old.example" that login is given can come only from the loaded
  // profile.
  const { login } = await openSettings([entry("old", { handle: undefined, needsReauth: true } as never)], {
    login: vi.fn(async () => {
      throw new Error("no answer");
    }),
  });
  await userEvent.click(button("Switch account"));
  await userEvent.click(page.getByText("Sign in again"));
  await vi.waitFor(() => expect(showToast).toHaveBeenCalled());
  expect(login).toHaveBeenCalledWith(expect.objectContaining({ handle: "old.example" }));
  // The first login failed, so a second call proves that the failure also ended the pending state.
  await userEvent.click(page.getByText("Sign in again"));
  expect(login).toHaveBeenCalledTimes(2);
});

test("the last other account goes, though the push service does not answer", async () => {
  const push = { unregisterAccount: vi.fn().mockRejectedValue(new Error("gone")) };
  // The stored name differs from the profile's, which shows that the row and the question use the
  // loaded one.
  const renamed = entry("b", { handle: "former.example" });
  const { removeAccount, switchAccount } = await openSettings([renamed], { push });
  await userEvent.click(button("Switch account"));
  await expect.element(page.getByText("b.example")).toBeVisible();
  await userEvent.click(button("Account actions"));
  await userEvent.click(page.getByText("Remove account"));
  await expect.element(page.getByText("Remove @b.example from this device?")).toBeVisible();
  await userEvent.click(button("Remove"));
  await expect.element(button("Add another account")).toBeVisible();
  // Both calls carry the DID, and removeAccount is reached although unregisterAccount rejected.
  expect([push.unregisterAccount, removeAccount].map((call) => call.mock.calls)).toEqual([
    [["did:plc:b"]],
    [["did:plc:b"]],
  ]);
  expect(switchAccount).not.toHaveBeenCalled();
});

test("signing out warns of what is unsent, turns push off first, and happens even when that fails", async () => {
  // Holds the page, which brings up the question about unsent text; the function that
  // askBeforeLeaving returns is run when the test is over.
  onTestFinished(askBeforeLeaving(() => true));
  const disable = vi.fn().mockRejectedValue(new Error("offline"));
  const { logout } = await openSettings([], {
    supportsMultipleAccounts: () => false,
    // A list that can't be read must not keep the screen, and with it the way to sign out, from
    // appearing.
    listAccounts: async () => {
      throw new Error("no storage");
    },
    push: { isEnabled: true, disable },
  });
  expect(button("Add another account").query()).toBeNull();
  await expect.element(page.getByText("built on Tavrel v1.2.3 (0123abcd)")).toBeVisible();
  await userEvent.click(button("Sign out"));
  await expect.element(page.getByText("What you have written and not sent yet will be lost.")).toBeVisible();
  // Looked up within the dialog because the screen behind it has a button of the same name.
  await userEvent.click(page.getByRole("dialog").getByRole("button", { name: "Sign out" }));
  await vi.waitFor(() => expect(reloadPage).toHaveBeenCalled());
  // invocationCallOrder counts across all mocks, so the lower number ran first. The 0 makes the
  // check fail if logout was never called.
  expect(disable.mock.invocationCallOrder[0]).toBeLessThan(logout.mock.invocationCallOrder[0] ?? 0);
});

test("a colour scheme that a full device can't remember holds on the page, and says so", async () => {
  const store = vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
  screen = await openScreen(settingsAppearanceView, {});
  await userEvent.selectOptions(page.getByRole("combobox", { name: "Color scheme" }), "dark");
  // Storage works again before the checks, so a failed one doesn't leave it broken, and the last
  // step can put the scheme back to "system".
  store.mockRestore();
  expect(document.documentElement.style.colorScheme).toBe("dark");
  expect(showToast).toHaveBeenCalledWith(expect.stringContaining("no room left"), expect.anything());
  await userEvent.selectOptions(page.getByRole("combobox", { name: "Color scheme" }), "system");
});
