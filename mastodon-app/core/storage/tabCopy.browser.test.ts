import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { copyChoice, setCurrentAccountID } from "./accounts.ts";
import { forgetCopiesOf, keepTabName, nameEntry, takeUpTab } from "./tabCopy.ts";
import { createAccount } from "./testStorage.ts";
import { unsentTexts } from "./unsentTexts.ts";

const startAddress = location.href;
const NOTE = "texts 1@a.example note 5";
const EDIT = "edit 2@a.example#7";
const ONE = createAccount("1", "a.example");
const TWO = createAccount("2", "a.example");

let stop: () => void;

/** A tab as a browser opens it again that has been ended: with its history alone */
function openAgain(state: unknown): void {
  stop?.();
  sessionStorage.clear();
  history.replaceState(state, "");
  takeUpTab();
  stop = keepTabName();
}

const signIn = (...accounts: object[]) => localStorage.setItem("accounts", JSON.stringify(accounts));

/** The browser gives the tab the session storage of an earlier visit. */
function goBackTo(older: object): void {
  sessionStorage.clear();
  Object.assign(sessionStorage, older);
}

/** What a tab with this session storage writes as its page begins, and this one hears. */
function beginElsewhere(older: object, beganMs: number): void {
  const here = { ...sessionStorage };
  goBackTo(older);
  vi.spyOn(performance, "timeOrigin", "get").mockReturnValue(beganMs);
  vi.spyOn(Date, "now").mockReturnValue(Number(here.tabCopiedAt) + 1000);
  copyChoice();
  vi.restoreAllMocks();
  const key = `tabCopy account ${sessionStorage.tab}`;
  goBackTo(here);
  dispatchEvent(new StorageEvent("storage", { key, newValue: localStorage.getItem(key) }));
}
const listCopies = () => Object.keys(localStorage).filter((key) => key !== "accounts");

beforeEach(() => {
  signIn(ONE, TWO);
  openAgain(null);
});

afterEach(() => {
  vi.useRealTimers();
  stop();
  localStorage.clear();
  sessionStorage.clear();
  history.replaceState(null, "", startAddress);
});

it("keeps name and account in a page that was drawn before anybody asked for it", () => {
  Object.assign(sessionStorage, { currentAccount: "1", currentAccountInstance: "a.example" });
  nameEntry();
  const kept = { ...sessionStorage };
  sessionStorage.clear();
  document.dispatchEvent(new Event("prerenderingchange"));
  expect({ ...sessionStorage }).toEqual(kept);
});

it("brings back what is unsent and whose tab it is, on whichever page, in its own tab only", async () => {
  Object.assign(sessionStorage, {
    currentAccount: "1",
    currentAccountInstance: "a.example",
    codeVerifier: "x",
  });
  unsentTexts.set(NOTE, "Half a thought");
  location.hash = "#/elsewhere";
  await expect.poll(() => history.state).toBeTruthy();
  const { state } = history;

  openAgain(null);
  expect(unsentTexts.get(NOTE)).toBeNull();
  unsentTexts.set(NOTE, "Another tab's");
  openAgain(state);
  const { tab, tabCopiedAt, ...items } = { ...sessionStorage };
  expect(items).toEqual({
    currentAccount: "1",
    currentAccountInstance: "a.example",
    [NOTE]: "Half a thought",
  });

  unsentTexts.del(NOTE);
  openAgain(state);
  expect(unsentTexts.get(NOTE)).toBeNull();
});

it("goes on with the newest words and account when the browser gives the tab an older session storage", () => {
  setCurrentAccountID("1", "a.example");
  unsentTexts.set(NOTE, "Half a thought");
  unsentTexts.set("texts 1@a.example note 6", "Sent later");
  unsentTexts.set(EDIT, "Its writer's only words, sent later");
  const older = { ...sessionStorage };
  unsentTexts.set(NOTE, "A thought");
  unsentTexts.del("texts 1@a.example note 6");
  unsentTexts.del(EDIT);
  setCurrentAccountID("2", "a.example");
  const newest = { ...sessionStorage };
  for (const type of ["start", "pageshow"]) {
    goBackTo(older);
    if (type === "start") takeUpTab();
    else dispatchEvent(new PageTransitionEvent(type, { persisted: true }));
    expect({ ...sessionStorage }).toEqual(newest);
  }
});

it("keeps what the tab holds when it is newer than the copies", () => {
  unsentTexts.set(NOTE, "Half");
  const copies = { ...localStorage };
  unsentTexts.set(NOTE, "Half a thought");
  unsentTexts.set(EDIT, "An edit");
  localStorage.clear();
  Object.assign(localStorage, copies);
  takeUpTab();
  expect([unsentTexts.get(NOTE), unsentTexts.get(EDIT)]).toEqual(["Half a thought", "An edit"]);
});

it("forgets what is weeks old", () => {
  unsentTexts.set(NOTE, "Half a thought");
  const { state } = history;
  vi.useFakeTimers({ now: Date.now() + 29 * 24 * 60 * 60 * 1000 });
  openAgain(state);
  expect(unsentTexts.get(NOTE)).toBeNull();
  expect(listCopies()).toEqual([]);
});

it("forgets the words of who signs out, and no others", () => {
  unsentTexts.set(NOTE, "One's");
  unsentTexts.set(EDIT, "Two's");
  signIn(TWO);
  forgetCopiesOf("1@a.example");
  // A page that is still open holds them, too.
  unsentTexts.set(NOTE, "One's last");
  openAgain(history.state);
  expect([unsentTexts.get(NOTE), unsentTexts.get(EDIT)]).toEqual([null, "Two's"]);
});

it("keeps a tab and its duplicate apart from the duplicate's first page on", () => {
  setCurrentAccountID("1", "a.example");
  unsentTexts.set(NOTE, "Half a thought");
  const original = { ...sessionStorage };
  const answer = () => localStorage.getItem(`tabCopy account ${original.tab}`);
  // The original keeps its name, which its older session storages have, too.
  beginElsewhere(original, performance.timeOrigin + 1000);
  expect(sessionStorage.tab).toBe(original.tab);
  expect(answer()).toContain(` ${performance.timeOrigin} `);

  // The duplicate takes another one, and all that it holds along.
  beginElsewhere(original, performance.timeOrigin - 1000);
  const { tab, currentAccount } = sessionStorage;
  expect([tab === original.tab, currentAccount]).toEqual([false, "1"]);
  setCurrentAccountID("2", "a.example");
  expect(answer()).toContain('"1"');
  openAgain(history.state);
  expect([sessionStorage.currentAccount, unsentTexts.get(NOTE)]).toEqual(["2", "Half a thought"]);
});

it("gives a window that a page has opened a name of its own", () => {
  unsentTexts.set(NOTE, "The page's");
  const { state } = history;
  vi.stubGlobal("opener", {});
  history.replaceState(null, "");
  takeUpTab();
  vi.unstubAllGlobals();
  unsentTexts.set(NOTE, "The window's");
  openAgain(state);
  expect(unsentTexts.get(NOTE)).toBe("The page's");
});

it("goes on as before where the device has no room", () => {
  unsentTexts.set(NOTE, "Half");
  const { setItem } = Storage.prototype;
  const full = vi.spyOn(Storage.prototype, "setItem").mockImplementation(function (this: Storage, ...item) {
    if (this === localStorage) throw new DOMException("Full", "QuotaExceededError");
    setItem.apply(this, item);
  });
  unsentTexts.set(NOTE, "Half a thought");
  full.mockRestore();
  takeUpTab();
  expect(unsentTexts.get(NOTE)).toBe("Half a thought");
});
