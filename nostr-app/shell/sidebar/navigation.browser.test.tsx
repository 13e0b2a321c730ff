/*
 * Checks navigation in a real browser, in the wide layout with the sidebar and in the narrow one
 * with the bottom bar. draw sets the window size, mounts the real components among partly real,
 * partly substituted contexts and returns spies for what they call. It starts logged out; a test
 * calls logIn to change the account afterwards. The tests then press buttons by their accessible
 * names and look at which spy was called.
 */
import "../../ui/tokens.css";
import "../../ui/base.css";
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { NotificationContext, type Notifications } from "../../providers/contexts/NotificationContext.ts";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { ThemeProvider } from "../../providers/ThemeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { UpdaterProvider } from "../../providers/UpdaterProvider.tsx";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import { localStorageService } from "../../services/singletons.ts";
import { PrimaryPageContext } from "../../ui/navigation/PrimaryPageContext.ts";
import { SecondaryPageContext } from "../../ui/navigation/SecondaryPageContext.ts";
import { MobileAccountButton } from "../account/MobileAccountButton.tsx";
import { BottomNavigationBar } from "./BottomNavigationBar.tsx";
import { Sidebar } from "./Sidebar.tsx";

/**
 * Reports nothing new and everything read, so no dot depends on notifications here.
 */
const NOTIFICATIONS: Notifications = {
  hasNewNotification: false,
  getNotificationsSeenAt: () => 0,
  isNotificationRead: () => true,
  markNotificationAsRead: () => {},
  listenReadMarks: () => () => {},
};

/**
 * Two different public keys in the usual Nostr form of 64 hex digits.
 */
const [JUNO, TEO] = ["a".repeat(64), "b".repeat(64)] as const;

// The preferences live in local storage and the viewport belongs to the page, so both outlast a
// test. The returned promise makes the runner wait for the resize.
afterEach(() => {
  localStorageService.setEnableSingleColumnLayout(true);
  localStorageService.setSidebarCollapse(false);
  return page.viewport(1280, 800);
});

async function draw(width: number) {
  // The size is set before rendering, so the first render already has the right layout.
  await page.viewport(width, 800);
  const calls = {
    navigate: vi.fn(),
    push: vi.fn(),
    startLogin: vi.fn(),
    switchAccount: vi.fn(async () => TEO),
  };
  const { wrapper: Providers, page: account } = createTestProviders();
  // The sidebar is mounted at either width and hides itself on a small screen. The mobile parts
  // don't do that here, so the test adds them below 800 px.
  await render(
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <ThemeProvider>
          <UpdaterProvider>
            <Providers>
              <NotificationContext value={NOTIFICATIONS}>
                <PrimaryPageContext value={{ navigate: calls.navigate, current: "home", display: true }}>
                  <SecondaryPageContext value={{ push: calls.push, pop: () => {} }}>
                    <Sidebar />
                    {width < 800 && <MobileAccountButton />}
                    {width < 800 && <BottomNavigationBar />}
                  </SecondaryPageContext>
                </PrimaryPageContext>
              </NotificationContext>
            </Providers>
          </UpdaterProvider>
        </ThemeProvider>
      </UserPreferencesProvider>
    </ScreenSizeProvider>,
  );
  const { navigate, push, startLogin, switchAccount } = calls;
  // Logged out: checkLogin drops the action it is given and opens the login instead.
  account.logIn({ startLogin, checkLogin: async () => startLogin() });
  // JUNO appears twice with different signers, so a public key alone doesn't identify an account.
  // TEO adds a second key.
  const logIn = () =>
    account.logIn({
      pubkey: JUNO,
      account: { pubkey: JUNO, signerType: "nsec" },
      accounts: [
        { pubkey: JUNO, signerType: "nsec" },
        { pubkey: JUNO, signerType: "nip-07" },
        { pubkey: TEO, signerType: "nsec" },
      ],
      startLogin,
      switchAccount,
      // Logged in: the action runs straight away.
      checkLogin: async (action) => action?.(),
    });
  return { navigate, push, startLogin, switchAccount, logIn };
}

/**
 * Exact matching keeps a short name from also finding a longer label that contains it.
 */
const press = (name: string) => userEvent.click(page.getByRole("button", { name, exact: true }));

test.each([1280, 390])(
  "%i px wide: who is logged out gets the login dialog, others their pages",
  async (width) => {
    const { navigate, startLogin, logIn } = await draw(width);
    await press("Messages");
    expect(startLogin).toHaveBeenCalledOnce();
    // The press must not do both, open the login and go to the page.
    expect(navigate).not.toHaveBeenCalled();
    await press("Search");
    // Search needs no login. That this is the first and only call also confirms that the earlier
    // press on Messages never navigated.
    expect(navigate).toHaveBeenCalledExactlyOnceWith("search");
    logIn();
    // The login takes effect with a later render. Waiting for the Login button to go keeps the
    // next press from using the old handler.
    await expect.poll(() => page.getByRole("button", { name: "Login" }).all().length).toBe(0);
    await press("Messages");
    expect(navigate).toHaveBeenLastCalledWith("dms");
  },
);

test("the settings open beside the list where there are two columns", async () => {
  const { navigate, push } = await draw(1280);
  await press("Settings");
  // The first press happens in the single-column layout, where settings is a primary page like the
  // others.
  expect(navigate).toHaveBeenCalledExactlyOnceWith("settings");
  await press("Two-column");
  await press("Settings");
  // After the switch the same button pushes a secondary page. navigate isn't involved any more.
  expect(push).toHaveBeenCalledExactlyOnceWith("/settings");
});

test("one key can have two accounts: the menu marks the current one and switches to the other", async () => {
  const { switchAccount, logIn } = await draw(1280);
  logIn();
  // The collapse handle also has aria-expanded, but it is true while the sidebar is wide, so this
  // filter passes it over.
  await userEvent.click(page.getByRole("button", { expanded: false }).last());
  const rows = page.getByRole("menuitem");
  await expect.poll(() => rows.all().length).toBe(6);
  // Two rows share JUNO's key. A comparison by key alone would mark both.
  expect(rows.all().filter((row) => row.element().ariaCurrent === "true").length).toBe(1);
  // Row 1 is the current account and pressing it switches nothing; row 2 has the same key with the
  // other signer and does switch.
  await userEvent.click(rows.nth(1));
  expect(switchAccount).not.toHaveBeenCalled();
  await userEvent.click(rows.nth(2));
  expect(switchAccount).toHaveBeenCalledExactlyOnceWith({ pubkey: JUNO, signerType: "nip-07" });
});

test("the account button opens the panel, held it offers the accounts, and a scroll from it does neither", async () => {
  const { push, startLogin, logIn } = await draw(390);
  logIn();
  const button = page.getByRole("button", { name: "Account" });
  await expect.element(button).toBeVisible();
  // Just the two timeout functions are faked, so the hold can be measured without waiting while
  // the rest of the browser's timing stays real.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  // Sent by hand because a press has to be stopped halfway and held for a chosen time.
  const send = (type: string) =>
    button.element().dispatchEvent(new PointerEvent(type, { bubbles: true, isPrimary: true, detail: 1 }));
  try {
    // The browser sends pointercancel when it takes a touch over for scrolling. The hold must end
    // there, so even 1000 ms later nothing has happened.
    send("pointerdown");
    send("pointercancel");
    vi.advanceTimersByTime(1000);
    expect(startLogin).not.toHaveBeenCalled();
    send("pointerdown");
    // Without a cancel, 400 ms are enough for the hold to count.
    vi.advanceTimersByTime(400);
    expect(startLogin).toHaveBeenCalledOnce();
    send("pointerup");
    // A browser also sends a click when a held button is let go. It must not open the panel on top
    // of what the hold did.
    send("click");
  } finally {
    // Real timers return even when an expectation fails, because later steps and tests wait on
    // them.
    vi.useRealTimers();
  }
  expect(page.getByRole("dialog").all().length).toBe(0);
  await userEvent.click(button);
  await userEvent.click(page.getByRole("dialog").getByRole("button", { name: "Wallet" }));
  expect(push).toHaveBeenCalledExactlyOnceWith("/settings/wallet");
  // Choosing an entry has to close the panel as well as open the page.
  await expect.poll(() => page.getByRole("dialog").all().length).toBe(0);
});
