/*
 * Tests the sign-in screen in a real browser against stubbed auth and data layers. The open helper
 * sets the address, builds the stubs, mounts the view and announces the page as shown; the tests
 * then act mainly through labels and roles, and check what was displayed and which calls were made
 * to login, switchToAccount and redirectTo. Leaving the page is mocked with promises that stay
 * pending, so a test keeps its page even after a successful sign-in.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { DEFAULT_HANDLE_DOMAIN } from "../../core/config.ts";
import { redirectTo } from "../../core/pageLife/leavePage.ts";
import { getAppViewConfig } from "../../network/appViewConfig.ts";
import { keepSignInFailure } from "../../network/auth/signInFailure.ts";
import { type AccountEntry, BasicAuthProvider, LoginFailedError } from "../../network/auth.ts";
import { loginView } from "./login.view.ts";

// vitest moves this call above the imports, so the mocks are in place before the view is loaded.
// Their promises stay pending, like a page that is on its way out.
vi.mock("../../core/pageLife/leavePage.ts", async (importOriginal) => ({
  ...(await importOriginal<object>()),
  leaveTo: vi.fn(() => new Promise(() => {})),
  redirectTo: vi.fn(() => new Promise(() => {})),
  reloadPage: vi.fn(() => new Promise(() => {})),
}));

const address = window.location.href;
const never = () => new Promise<never>(() => {});
/**
 * A function, so the rejected promise arises with the call and not earlier as an unhandled one.
 */
const refuse = () => Promise.reject(new LoginFailedError(401, "AuthenticationRequired"));
const account = (did: string, handle: string | null, needsReauth = false): AccountEntry => ({
  did,
  handle,
  pdsUrl: null,
  needsReauth,
});

interface Options {
  query?: Record<string, string>;
  /**
   * Left out and empty are different: without it the provider asks for a password, while an empty
   * array gives the web variant, which shows the form for want of accounts.
   */
  accounts?: AccountEntry[];
  profiles?: ({ did: string; handle: string; displayName?: string } | null)[];
  currentDid?: string;
}

/** Opens the screen: with `accounts` as on the web, without them as in the host app, where it asks for a password. */
async function open({ query = {}, accounts, profiles = [], currentDid }: Options = {}) {
  const url = new URL(address);
  for (const [name, value] of Object.entries(query)) url.searchParams.set(name, value);
  // The view reads returnTo, addAccount and error_message from the address, so this comes before
  // it starts.
  window.history.replaceState(null, "", url);
  const login = vi.fn<(args: unknown) => Promise<unknown>>(never);
  const switchToAccount = vi.fn(async (_did: string) => {});
  const back = vi.fn();
  // The view picks the password form by testing for BasicAuthProvider, so the stub for the host
  // app has a real instance and the one for the web a plain object.
  const auth = {
    provider: accounts
      ? { switchToAccount }
      : new BasicAuthProvider({ identityResolver: { resolveEndpoint: async () => null } }),
    requireNoAuth: async () => null,
    supportsMultipleAccounts: () => accounts !== undefined,
    getSession: async () => (currentDid ? { did: currentDid } : null),
    listAccounts: async () => accounts ?? [],
    login,
  };
  const dataLayer = { declarative: { ensureDetailedProfiles: async () => profiles } };
  const root = document.createElement("div");
  document.body.append(root);
  await loginView({ root, router: { back }, context: { auth, dataLayer } } as never);
  // No router runs here, so the event is sent by hand. With the action restore, the view would
  // skip loading the accounts.
  root.dispatchEvent(new CustomEvent("page-show", { detail: { scrollY: 0, action: "advance" } }));
  return { root, login, switchToAccount, back };
}

const handleInput = () => page.getByLabelText("Username or email");
const nextButton = () => page.getByRole("button", { name: "Next" });
const alert = () => page.getByRole("alert");

async function signIn(handle: string, password?: string): Promise<void> {
  await handleInput().fill(handle);
  if (password !== undefined) await page.getByLabelText("Password").fill(password);
  await nextButton().click();
}

beforeEach(() => {
  localStorage.clear();
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => {
  // Hiding the page aborts a login that is still pending, so its late answer cannot reach the next
  // test.
  for (const root of [...document.body.children]) root.dispatchEvent(new CustomEvent("page-hide"));
  document.body.replaceChildren();
  window.history.replaceState(null, "", address);
  vi.restoreAllMocks();
  vi.mocked(redirectTo).mockClear();
});

test("a refused sign-in says why and leaves the form ready for the next attempt", async () => {
  const { login } = await open({ query: { returnTo: "/notifications" } });
  await expect.element(handleInput()).toHaveFocus();
  login.mockImplementationOnce(refuse);
  await signIn("ana.example.com", "wrong");
  await expect.element(alert()).toHaveTextContent(/Failed to sign in.*don't match/s);
  await expect.element(nextButton()).toBeEnabled();
  await expect.element(handleInput()).toHaveValue("ana.example.com");

  login.mockResolvedValueOnce({});
  await page.getByLabelText("Password").fill("right");
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(redirectTo).toHaveBeenCalledWith("/notifications"));
  expect(login).toHaveBeenLastCalledWith(
    expect.objectContaining({ handle: "ana.example.com", password: "right" }),
  );
  await expect.element(nextButton()).toBeDisabled();
});

test.each([
  ["ana", `ana.${DEFAULT_HANDLE_DOMAIN}`],
  ["@ana", `ana.${DEFAULT_HANDLE_DOMAIN}`],
  ["@ana.example.com", "ana.example.com"],
  ["did:plc:ana", "did:plc:ana"],
  [" ana.example.com ", "ana.example.com"],
  ["＠ａｎａ。example．com", "ana.example.com"],
  ["Müller.example", "xn--mller-kva.example"],
])("%j signs in as %j", async (typed, handle) => {
  // An address with two leading slashes would lead to another host, so null is expected. The web
  // variant is used because its login receives returnTo; the one with a password does not.
  const { login } = await open({ accounts: [], query: { returnTo: "//evil.example" } });
  await signIn(typed);
  await vi.waitFor(() =>
    expect(login).toHaveBeenCalledWith(expect.objectContaining({ handle, returnTo: null })),
  );
});

test("a custom App View needs its services, and is kept whether or not the sign-in works", async () => {
  const { login } = await open();
  await page.getByText("Advanced options").click();
  await page.getByRole("combobox", { name: "App View" }).selectOptions("Custom");
  const appView = page.getByLabelText("App View service DID");
  // Blanks satisfy a required field, so the form is submitted and the view's own check has to find
  // the value empty after trimming.
  await appView.fill("  ");
  await page.getByLabelText("Chat service DID").fill(" did:web:chat.example.com#bsky_chat ");
  await signIn("ana", "secret");
  await expect.element(alert()).toHaveTextContent("Invalid App View configuration");
  expect(localStorage.length).toBe(0);

  // A missing value is shown, also when its section is closed.
  await appView.fill("");
  await page.getByText("Advanced options").click();
  await nextButton().click();
  await expect.element(appView).toBeVisible();

  login.mockImplementationOnce(refuse);
  await appView.fill("did:web:api.example.com#bsky_appview");
  await nextButton().click();
  await vi.waitFor(() => expect(login).toHaveBeenCalledOnce());
  // Stored although the login was refused, and the blanks typed around the chat service are gone.
  expect(getAppViewConfig()).toEqual({
    id: "custom",
    appViewServiceDid: "did:web:api.example.com#bsky_appview",
    chatServiceDid: "did:web:chat.example.com#bsky_chat",
  });
});

test("words from the address are shown as text and leave the address", async () => {
  // The view passes the words from the address through confirmSignInFailure, so the test first
  // keeps the same words as a failure.
  keepSignInFailure("Login failed: <img src=x>");
  await open({ query: { error_message: "Login failed: <img src=x>", returnTo: "/feeds" } });
  await expect.element(alert()).toHaveTextContent("Login failed: <img src=x>");
  expect(window.location.search).not.toContain("error_message");
  expect(window.location.search).toContain("returnTo");
});

test("accounts of this device: switch, sign in again, continue", async () => {
  const { login, switchToAccount } = await open({
    accounts: [
      account("did:1", "ana.example.com"),
      account("did:2", "old.example.com", true),
      account("did:3", null, true),
      account("did:4", "lapsed.example.com", true),
    ],
    profiles: [
      { did: "did:1", handle: "ana.example.com", displayName: "Ana" },
      { did: "did:2", handle: "new.example.com" },
      null,
      { did: "did:4", handle: "handle.invalid" },
    ],
    currentDid: "did:1",
  });
  await expect.element(handleInput()).not.toBeVisible();
  await page.getByRole("button", { name: "Continue as @ana.example.com (currently signed in)" }).click();
  // Continuing with the current account marks no row as pending, which is why the others can be
  // clicked afterwards though redirectTo never settles.
  expect(redirectTo).toHaveBeenCalledWith("/");
  expect(switchToAccount).not.toHaveBeenCalled();

  login.mockRejectedValue(new Error("no"));
  const signInAgain = async (name: string, handle: string) => {
    await page.getByRole("button", { name }).click();
    await vi.waitFor(() =>
      expect(login).toHaveBeenLastCalledWith(expect.objectContaining({ handle, returnTo: null })),
    );
    // The row is enabled once the failure has cleared the pending account; before that, the view
    // would ignore the next click.
    await expect.element(page.getByRole("button", { name })).toBeEnabled();
  };
  // The loaded profile has another handle than the stored old.example.com, and the profile wins.
  await signInAgain("Sign in as @new.example.com", "new.example.com");
  await signInAgain("Sign in as @did:3", "did:3");
  await signInAgain("Sign in as @handle.invalid", "did:4");
});

test("a failure shows below any number of accounts", async () => {
  // Thirty rows are meant to push the message out of sight, so that the view has to scroll to it.
  // They need a new login, so a click leads to the refusal.
  const accounts = Array.from({ length: 30 }, (_, index) => account(`did:${index}`, null, true));
  const { login } = await open({ accounts });
  login.mockImplementationOnce(refuse);
  await page.getByRole("button", { name: "Sign in as @did:0" }).click();
  await expect.element(page.getByText("Failed to sign in")).toBeInViewport();
});

test("two quick clicks start one account action", async () => {
  const { root, switchToAccount } = await open({
    accounts: [account("did:1", "ana.example.com"), account("did:2", "bo.example.com")],
  });
  await expect.element(page.getByRole("button", { name: "Sign in as @bo.example.com" })).toBeVisible();
  // Both clicks happen in one go, before a render could disable the second row, so the view's
  // pending check has to stop it.
  for (const row of root.querySelectorAll<HTMLElement>(".login-account")) row.click();
  await vi.waitFor(() => expect(redirectTo).toHaveBeenCalledOnce());
  expect(switchToAccount.mock.calls).toEqual([["did:1"]]);
});

test("adding an account starts with the form, and Back leads to the list, then to where one came from", async () => {
  const { back } = await open({
    accounts: [account("did:1", "ana.example.com")],
    query: { addAccount: "1" },
  });
  await expect.element(handleInput()).toHaveFocus();
  await page.getByRole("button", { name: "Back" }).click();
  await expect.element(page.getByText("Sign in as...")).toBeVisible();
  await page.getByRole("button", { name: "Use another account" }).click();
  await expect.element(handleInput()).toHaveFocus();
  await page.getByRole("button", { name: "Back" }).click();
  await page.getByRole("button", { name: "Back" }).click();
  expect(back).toHaveBeenCalledExactlyOnceWith({ fallbackRoute: "/" });
});

test("after Back from the authorization server the form works again, and the old attempt is forgotten", async () => {
  const { login } = await open({ accounts: [] });
  let fail: (error: Error) => void = () => {};
  login.mockImplementationOnce(
    () =>
      new Promise((_, reject) => {
        // Kept outside, so the test can let the first try fail after the second has begun.
        fail = reject;
      }),
  );
  await signIn("ana.example.com");
  await expect.element(nextButton()).toBeDisabled();
  // persisted marks a page that comes from the back/forward cache; the view then ends the first
  // try and frees the button.
  window.dispatchEvent(new PageTransitionEvent("pageshow", { persisted: true }));
  await expect.element(nextButton()).toBeEnabled();
  await nextButton().click();
  // The first signal is aborted by now, so this failure may neither show a message nor enable the
  // button that the second try holds.
  fail(new Error("Timed out"));
  await vi.waitFor(() => expect(login).toHaveBeenCalledTimes(2));
  await expect.element(alert()).toHaveTextContent("");
  await expect.element(nextButton()).toBeDisabled();
});

test("a sign-in whose screen was left leads nowhere", async () => {
  const { root, login } = await open();
  let succeed = () => {};
  login.mockImplementationOnce(
    () =>
      new Promise((resolve) => {
        succeed = () => resolve({});
      }),
  );
  await signIn("ana.example.com", "secret");
  await expect.element(nextButton()).toBeDisabled();
  root.dispatchEvent(new CustomEvent("page-hide"));
  // The mock recorded the same signal object, so an abort after the call shows in it.
  expect(login).toHaveBeenCalledWith(
    expect.objectContaining({ signal: expect.objectContaining({ aborted: true }) }),
  );
  succeed();
  // Gives the promise callbacks time to run; otherwise the check could pass before a redirect is
  // tried.
  await new Promise((resolve) => setTimeout(resolve));
  expect(redirectTo).not.toHaveBeenCalled();
});
