import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { setCurrentAccountID } from "./accounts.ts";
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

/** Another tab has written into what they share. */
const tellOfChange = (key: string | undefined) => dispatchEvent(new StorageEvent("storage", { key }));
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
  const { tab, ...items } = { ...sessionStorage };
  expect(items).toEqual({
    currentAccount: "1",
    currentAccountInstance: "a.example",
    [NOTE]: "Half a thought",
  });

  unsentTexts.del(NOTE);
  openAgain(state);
  expect(unsentTexts.get(NOTE)).toBeNull();
});

it("brings back the newest words when the browser gives the tab an older session storage", () => {
  unsentTexts.set(NOTE, "Half a thought");
  const older = { ...sessionStorage };
  unsentTexts.set(NOTE, "A thought");
  unsentTexts.set(EDIT, "An edit");
  sessionStorage.clear();
  Object.assign(sessionStorage, older);
  takeUpTab();
  expect([unsentTexts.get(NOTE), unsentTexts.get(EDIT)]).toEqual(["A thought", "An edit"]);
});

it("goes on as the account chosen last when the browser gives the tab an older session storage", () => {
  setCurrentAccountID("1", "a.example");
  const older = { ...sessionStorage };
  setCurrentAccountID("2", "a.example");
  sessionStorage.clear();
  Object.assign(sessionStorage, older);
  takeUpTab();
  expect(sessionStorage.currentAccount).toBe("2");
});

it("leaves a duplicated tab its account when another one is chosen in the first", () => {
  setCurrentAccountID("1", "a.example");
  const key = `tabCopy account ${sessionStorage.tab}`;
  localStorage.setItem(key, `${Date.now()} [["currentAccount","2"],["currentAccountInstance","a.example"]]`);
  tellOfChange(key);
  takeUpTab();
  expect(sessionStorage.currentAccount).toBe("1");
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
  const key = listCopies().find((copy) => copy.includes("1@a.example"));
  signIn(TWO);
  forgetCopiesOf("1@a.example");
  // A page that is still open holds them, too.
  tellOfChange(key);
  unsentTexts.set(NOTE, "One's last");
  openAgain(history.state);
  expect([unsentTexts.get(NOTE), unsentTexts.get(EDIT)]).toEqual([null, "Two's"]);
});

it("keeps a tab and its duplicate apart once one of them has written", () => {
  unsentTexts.set(NOTE, "The first one's");
  const { state } = history;
  const [key] = listCopies();
  localStorage.setItem(key ?? "", `${Date.now()} ${JSON.stringify([[NOTE, "The duplicate's"]])}`);
  tellOfChange(key);
  const { state: renamed } = history;
  for (const [entry, text] of [
    [state, "The duplicate's"],
    [renamed, "The first one's"],
  ]) {
    openAgain(entry);
    expect(unsentTexts.get(NOTE)).toBe(text);
  }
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
