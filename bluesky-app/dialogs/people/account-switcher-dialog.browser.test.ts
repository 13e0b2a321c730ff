import "../../styles/base.css";
import "../../styles/bottom-sheet.css";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { scrollLocks } from "../../core/page/scrollLocks.ts";
import type { AccountEntry, Auth } from "../../network/auth.ts";
import { makeAccount, makeDataLayer } from "../../ui/testKit.ts";
import { AccountSwitcherService } from "./accountSwitcherService.ts";

const showToast = vi.hoisted(() => vi.fn());
vi.mock("../../core/page/toasts.ts", () => ({ showToast }));
const leaveTo = vi.hoisted(() => vi.fn(() => new Promise(() => {})));
vi.mock("../../core/pageLife/leavePage.ts", async (importOriginal) => ({
  ...(await importOriginal<object>()),
  leaveTo,
  redirectTo: leaveTo,
  reloadPage: leaveTo,
}));

const makeEntry = (name: string, members: Partial<AccountEntry> = {}): AccountEntry => ({
  did: `did:plc:${name}`,
  handle: `${name}.old`,
  pdsUrl: null,
  needsReauth: false,
  ...members,
});
const ACCOUNTS = [
  makeEntry("jonas"),
  makeEntry("me"),
  makeEntry("aiko", { needsReauth: true }),
  makeEntry("lost", { needsReauth: true, handle: null }),
];

function setUp() {
  const never = () => new Promise<never>(() => {});
  const auth = {
    getSession: async () => ({ did: "did:plc:me" }),
    listAccounts: async () => ACCOUNTS,
    login: vi.fn<Auth["login"]>(never),
    switchAccount: vi.fn<Auth["switchAccount"]>(never),
  };
  const dataLayer = makeDataLayer();
  const profiles = [makeAccount("jonas"), makeAccount("me"), makeAccount("aiko"), null];
  vi.spyOn(dataLayer.declarative, "ensureDetailedProfiles").mockResolvedValue(profiles);
  const service = new AccountSwitcherService(dataLayer, auth as unknown as Auth);
  return { auth, service };
}
const rows = () =>
  [...document.querySelectorAll("[data-did] .account-row-text")].map((row) =>
    row.textContent?.replace(/\s+/g, " ").trim(),
  );
const row = (name: string) => page.getByRole("button", { name });
const sheet = () => document.querySelector("account-switcher-dialog");

beforeEach(async () => {
  await page.viewport(1280, 800);
  scrollLocks.setContainerProvider(() => document.body);
  vi.spyOn(console, "error").mockReturnValue();
  vi.spyOn(console, "warn").mockReturnValue();
});
afterEach(() => {
  vi.restoreAllMocks();
  document.body.replaceChildren();
  showToast.mockClear();
  leaveTo.mockClear();
});

test("the current account comes first, and choosing it only closes the sheet", async () => {
  const { service, auth } = setUp();
  void service.openAccountSwitcherDialog();
  await service.openAccountSwitcherDialog();
  await vi.waitFor(() =>
    expect(rows()).toEqual([
      "me @me.example",
      "jonas @jonas.example",
      "aiko @aiko.example Sign in again",
      "did:plc:lost Sign in again",
    ]),
  );
  expect(document.querySelectorAll("account-switcher-dialog")).toHaveLength(1);
  await userEvent.click(row("me @me.example"));
  await vi.waitFor(() => expect(sheet()).toBeNull());
  expect(auth.switchAccount).not.toHaveBeenCalled();
});

test("while the page is being left nothing else happens; a failure gives the sheet back", async () => {
  const { service, auth } = setUp();
  let fail: (error: Error) => void = () => {};
  auth.switchAccount.mockReturnValue(
    new Promise((_, reject) => {
      fail = reject;
    }),
  );
  await service.openAccountSwitcherDialog();
  await userEvent.click(row("jonas"));
  expect(auth.switchAccount).toHaveBeenCalledExactlyOnceWith("did:plc:jonas");
  await expect.element(row("Add account")).toBeDisabled();
  for (let press = 0; press < 3; press++) await userEvent.keyboard("{Escape}");
  const dialog = sheet()?.querySelector("dialog");
  if (dialog) await userEvent.click(dialog, { position: { x: -20, y: 20 } });
  expect(dialog?.open).toBe(true);
  fail(new Error("Account switching is not supported"));
  await vi.waitFor(() =>
    expect(showToast).toHaveBeenCalledExactlyOnceWith("Failed to switch account", { style: "error" }),
  );
  await expect.element(row("Add account")).toBeEnabled();
  await userEvent.click(row("Add account"));
  expect(leaveTo).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/^\/login\?addAccount=1/));
});

test.each([
  { name: "aiko", did: "did:plc:aiko", handle: "aiko.example" },
  { name: "did:plc:lost", did: "did:plc:lost", handle: "did:plc:lost" },
])("signing in again names $name by what the server knows", async ({ name, did, handle }) => {
  const { service, auth } = setUp();
  await service.openAccountSwitcherDialog();
  await userEvent.click(row(name));
  const { pathname, search } = window.location;
  expect(auth.login).toHaveBeenCalledExactlyOnceWith({ handle, did, returnTo: pathname + search });
});

test("back from the sign-in page, the sheet is usable and the old sign-in's end is no news", async () => {
  const { service, auth } = setUp();
  let fail: (error: Error) => void = () => {};
  auth.login.mockReturnValueOnce(
    new Promise((_, reject) => {
      fail = reject;
    }),
  );
  await service.openAccountSwitcherDialog();
  await userEvent.click(row("aiko"));
  window.dispatchEvent(new PageTransitionEvent("pageshow", { persisted: true }));
  await expect.element(row("aiko")).toBeEnabled();
  await userEvent.click(row("aiko"));
  fail(new Error("Timed out"));
  await new Promise((resolve) => requestAnimationFrame(resolve));
  expect(showToast).not.toHaveBeenCalled();
  await expect.element(row("aiko")).toBeDisabled();
});
