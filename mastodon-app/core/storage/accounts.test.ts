/*
 * Plays through how tabs of one browser share accounts while each speaks for its own. A tab is a
 * fresh set of modules, so what it remembers of its account starts empty. Local storage is common
 * to the tabs of a test, and a new `MemoryStorage` as session storage makes a tab that has chosen
 * nothing yet. `beforeEach` puts the storages in place, so a test has to save accounts before it
 * can choose one.
 */
import { beforeEach, expect, it, onTestFinished, vi } from "vitest";
import type { AccountRecord } from "./accounts.ts";
import { createAccount, MemoryStorage, stubStorage } from "./testStorage.ts";

/** The client's storage as a tab has it that was just opened. */
async function openTab() {
  // Without this the import would give the modules of the tab before, with the account that they
  // remember.
  vi.resetModules();
  return {
    ...(await import("./accounts.ts")),
    ...(await import("./store.ts")),
    ...(await import("./preferences.ts")),
  };
}

const names = (accounts: AccountRecord[]) =>
  accounts.map(({ info, instanceURL }) => `${info.id}@${instanceURL}`);

let localStorage: MemoryStorage;
let lock: () => Promise<unknown>;

beforeEach(() => {
  ({ localStorage, lock } = stubStorage());
});

it("keeps accounts with the same id on two servers apart, and makes each current in a tab of its own", async () => {
  const first = await openTab();
  await first.saveAccount(createAccount("1", "a.example"));
  await first.saveAccount(createAccount("1", "b.example"));
  expect(names(first.getAccounts())).toEqual(["1@a.example", "1@b.example"]);
  first.setCurrentAccountID("1", "a.example");
  expect(first.getCurrentAccount()?.accessToken).toBe("token-1-a.example");

  vi.stubGlobal("sessionStorage", new MemoryStorage());
  const second = await openTab();
  second.setCurrentAccountID("1", "b.example");
  expect(second.getCurrentAccountKey()).toBe("1@b.example");
  expect(second.isCurrentAccount("1", "B.example")).toBe(true);
  expect(second.isCurrentAccount("1", "a.example")).toBe(false);
  // Without a server the id fits both accounts. The current one's server decides, else it would be
  // the first, on a.example.
  expect(second.getAccount("1")?.instanceURL).toBe("b.example");
  expect(first.getCurrentAccountKey()).toBe("1@a.example");
});

it("replaces only what a new sign-in brings", async () => {
  const { getAccounts, saveAccount } = await openTab();
  await saveAccount(createAccount("1", "a.example", { createdAt: 5, lastAccessedAt: 6 }));
  // For a known account only the profile, server, token, key and application are replaced, and
  // `updatedAt` is set anew; the 7 is ignored.
  await saveAccount(createAccount("1", "a.example", { accessToken: "new", createdAt: 7 }));
  expect(getAccounts()).toEqual([
    expect.objectContaining({
      accessToken: "new",
      createdAt: 5,
      lastAccessedAt: 6,
      updatedAt: expect.any(Number),
    }),
  ]);
});

it("waits for another tab's change of the accounts and keeps it", async () => {
  const { getAccounts, saveAccount } = await openTab();
  let saved: Promise<void> | undefined;
  await navigator.locks.request("accounts", async () => {
    const others = getAccounts();
    // Not awaited in here: it waits for the lock that this callback holds until it returns, so
    // neither would end.
    saved = saveAccount(createAccount("1", "a.example"));
    await Promise.resolve();
    // Written while the other change waits. As `saveAccounts` reads the list only once it has the
    // lock, it adds to this one.
    localStorage.setItem("accounts", JSON.stringify([...others, createAccount("2", "a.example")]));
  });
  await saved;
  expect(names(getAccounts())).toEqual(["2@a.example", "1@a.example"]);
});

it("keeps a change that waited for its turn when Safari's user left the page", async () => {
  const { getAccounts, saveAccount } = await openTab();
  const takenAway = new DOMException("The request was aborted", "AbortError");
  // The first request fails before the change is made, so `saveAccounts` asks again; the second
  // goes through.
  vi.spyOn(navigator.locks, "request").mockRejectedValueOnce(takenAway);
  await saveAccount(createAccount("1", "a.example"));
  expect(names(getAccounts())).toEqual(["1@a.example"]);
});

it("goes on as the same account when another tab removes it, without its token", async () => {
  const { getCurrentAccount, getCurrentAccountKey, saveAccount, saveAccounts, setCurrentAccountID, store } =
    await openTab();
  await saveAccount(createAccount("1", "a.example"));
  await saveAccount(createAccount("2", "a.example"));
  setCurrentAccountID("2", "a.example");
  store.account.set("shortcuts", ["two"]);
  // Takes account 2 out of the list, as another tab would. The page still holds its record and
  // gives it without the token, so its key stays the same.
  await saveAccounts((accounts) => accounts.slice(0, 1));
  expect(getCurrentAccount()).toMatchObject({ info: { id: "2" }, accessToken: undefined });
  expect(getCurrentAccountKey()).toBe("2@a.example");
  expect(store.account.get("shortcuts")).toEqual(["two"]);
  // Signed in again elsewhere.
  await saveAccount(createAccount("2", "a.example", { accessToken: "new" }));
  expect(getCurrentAccount()?.accessToken).toBe("new");
});

it("keeps nothing under the name of somebody who has logged out before the page was opened", async () => {
  const { saveAccount, store } = await openTab();
  localStorage.setItem("searchHistory", '{"1@a.example":["theirs"]}');
  // The only account has no token and the page hasn't taken it on, so there is no key to read or
  // write under.
  await saveAccount(createAccount("1", "a.example", { accessToken: undefined }));
  expect(store.account.get("searchHistory")).toBeNull();
  store.account.set("searchHistory", ["a visitor's"]);
  expect(localStorage.getItem("searchHistory")).toBe('{"1@a.example":["theirs"]}');
});

it("falls back to the first account when a new tab has none, and notes its use at most every five minutes", async () => {
  const { getAccount, getAccounts, getCurrentAccount, saveAccount } = await openTab();
  await saveAccount(createAccount("1", "a.example"));
  // No account has this id, so the first one is taken. That notes its use in the background, hence
  // the waiting below.
  sessionStorage.setItem("currentAccount", "gone");
  expect(getCurrentAccount()?.info.id).toBe("1");
  await vi.waitFor(() => expect(getAccounts()[0]?.lastAccessedAt).toBeGreaterThan(0));
  const written = localStorage.getItem("accounts");
  // The note is younger than 300,000 ms, so nothing is written.
  getAccount("1");
  await lock();
  expect(localStorage.getItem("accounts")).toBe(written);
});

// The note of a link is good for 10 seconds, with the menu for 120. So 60 seconds are too late
// after a plain link, and the first account is taken, but not after the menu.
it.each([
  { press: "a link", hasMenu: false, seconds: 5, opensFor: "2" },
  { press: "a link long ago", hasMenu: false, seconds: 60, opensFor: "1" },
  { press: "the browser's menu, after a while", hasMenu: true, seconds: 60, opensFor: "2" },
])("a tab that is opened by $press speaks for account $opensFor", async ({ hasMenu, seconds, opensFor }) => {
  onTestFinished(() => void vi.unstubAllGlobals());
  const page = await openTab();
  await page.saveAccount(createAccount("1", "a.example"));
  await page.saveAccount(createAccount("2", "a.example"));
  page.setCurrentAccountID("2", "a.example");
  page.noteLinkAccount(hasMenu);
  vi.stubGlobal("sessionStorage", new MemoryStorage());
  // What counts is when the page began, so the start is moved instead of the clock.
  vi.stubGlobal("performance", { timeOrigin: Date.now() + seconds * 1000 });
  expect((await openTab()).getCurrentAccount()?.info.id).toBe(opensFor);
});

it("keeps values of several accounts under one key", async () => {
  const { getPreferences, hasPreferences, saveAccount, setCurrentAccountID, setPreferences, store } =
    await openTab();
  expect(store.account.get("lists")).toBeNull();
  expect(getPreferences()).toEqual({});
  // Nobody is signed in, so there is no name to keep it under and it is dropped.
  store.account.set("lists", ["nobody's"]);
  expect(localStorage.getItem("lists")).toBeNull();

  localStorage.setItem("lists", '{"1@a.example":["one"],"2@a.example":["two"]}');
  await saveAccount(createAccount("2", "a.example"));
  setCurrentAccountID("2", "a.example");
  expect(store.account.get("lists")).toEqual(["two"]);
  store.account.del("lists");
  expect(localStorage.getItem("lists")).toBe('{"1@a.example":["one"]}');
  setPreferences({ "posting:default:visibility": "private" });
  expect(getPreferences()["posting:default:visibility"]).toBe("private");
  expect(hasPreferences()).toBe(true);
});

// The first three give no list at all; the last is a list in which neither item has an account's
// members.
it.each(["abc", "null", "{}", '[null, {"info": 1}]'])(
  "takes damaged accounts (%s) for none",
  async (text) => {
    localStorage.setItem("accounts", text);
    const { getAccounts, getCurrentAccount, getCurrentAccountKey, saveAccount } = await openTab();
    expect(getCurrentAccount()).toBeNull();
    expect(getCurrentAccountKey).toThrow();
    await saveAccount(createAccount("1", "a.example"));
    expect(names(getAccounts())).toEqual(["1@a.example"]);
  },
);

it("goes on signed out where the platform refuses its storage", async () => {
  vi.stubGlobal("localStorage", undefined);
  vi.stubGlobal("sessionStorage", undefined);
  const { getCurrentAccount, saveAccount, setCurrentAccountID, store } = await openTab();
  // Resolves even though nothing can be kept, so choosing the account below finds none.
  await saveAccount(createAccount("1", "a.example"));
  setCurrentAccountID("1", "a.example");
  expect(getCurrentAccount()).toBeNull();
  store.account.set("lists", []);
  expect(store.local.getJSON("lists")).toBeNull();
});
