import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { forgetSignedOutTexts, nameHistoryEntry, takeUpTab } from "./tabCopy.ts";
import { tabStore } from "./tabStore.ts";

const [ANNA, BEN] = ["a".repeat(64), "b".repeat(64)];
const startAddress = location.href;

/** A tab with this history, as a browser opens it that has been ended. */
function openAgain(state: unknown): void {
  sessionStorage.clear();
  history.replaceState(state ?? {}, "");
  takeUpTab();
  nameHistoryEntry();
}

const listAccounts = (...pubkeys: string[]) =>
  localStorage.setItem("accounts", JSON.stringify(pubkeys.map((pubkey) => ({ pubkey, signerType: "nsec" }))));

beforeEach(() => {
  localStorage.clear();
  listAccounts(ANNA, BEN);
  openAgain(null);
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
  localStorage.clear();
  sessionStorage.clear();
  history.replaceState(null, "", startAddress);
});

test("a tab comes back with its account", () => {
  tabStore.write("currentAccount", ANNA);
  const { state } = history;
  openAgain(null);
  expect(tabStore.read("currentAccount")).toBeNull();
  openAgain(state);
  expect(tabStore.read("currentAccount")).toBe(ANNA);
});

test("a tab that gets an older session storage goes on with its newest words and account", () => {
  tabStore.write("currentAccount", ANNA);
  tabStore.write(`draft ${ANNA}`, "Half a thought");
  tabStore.write(`draft ${BEN}`, "Sent later");
  const older = { ...sessionStorage };
  tabStore.write(`draft ${ANNA}`, "A thought");
  tabStore.remove(`draft ${BEN}`);
  tabStore.write("currentAccount", BEN);
  const newest = { ...sessionStorage };
  // Back brings a page again with the storage that it had.
  const comeBack = () => window.dispatchEvent(new PageTransitionEvent("pageshow", { persisted: true }));
  for (const begin of [takeUpTab, comeBack]) {
    sessionStorage.clear();
    Object.assign(sessionStorage, older);
    begin();
    expect({ ...sessionStorage }).toEqual(newest);
  }
});

test("a page that was drawn before anybody asked for it keeps its tab's name and account", () => {
  tabStore.write("currentAccount", ANNA);
  const kept = { ...sessionStorage };
  sessionStorage.clear();
  document.dispatchEvent(new Event("prerenderingchange"));
  expect({ ...sessionStorage }).toEqual(kept);
});

test("what is unsent comes back in its own tab only, until it is sent", () => {
  tabStore.write(`draft ${ANNA}`, "Half a thought");
  const { state } = history;
  openAgain(null);
  expect(tabStore.read(`draft ${ANNA}`)).toBeNull();
  tabStore.write(`draft ${ANNA}`, "Another tab's");
  openAgain(state);
  expect(tabStore.read(`draft ${ANNA}`)).toBe("Half a thought");
  tabStore.remove(`draft ${ANNA}`);
  openAgain(state);
  expect(tabStore.read(`draft ${ANNA}`)).toBeNull();
});

test("signing out takes one's own words off the device, and nobody else's", () => {
  tabStore.write(`draft ${ANNA} ${BEN}`, "Anna's");
  tabStore.write(`draft ${BEN} ${ANNA}`, "Ben's");
  const { state } = history;
  tabStore.write("currentAccount", ANNA);
  listAccounts(BEN);
  forgetSignedOutTexts();
  // What is written later brings nothing back.
  tabStore.write("visitor", "Nobody's");
  openAgain(state);
  const { tabKeptAtMs, ...kept } = { ...sessionStorage };
  expect(kept).toEqual({
    tab: state.tab.trim(),
    [`draft ${BEN} ${ANNA}`]: "Ben's",
    visitor: "Nobody's",
  });
});

test("copies go after four weeks", () => {
  const { state } = history;
  tabStore.write("draft", "Old");
  vi.useFakeTimers({ now: Date.now() + 29 * 24 * 60 * 60_000 });
  openAgain(state);
  expect([tabStore.read("draft"), ...Object.keys(localStorage)]).toEqual([null, "accounts"]);
});

test("a device without room keeps it for the tab, as before", () => {
  vi.spyOn(console, "warn").mockReturnValue();
  vi.spyOn(Storage.prototype, "setItem").mockImplementation(function (this: Storage, key, text) {
    if (this === localStorage) throw new DOMException("Full", "QuotaExceededError");
    this[key] = text;
  });
  tabStore.write("draft", "Half a thought");
  expect(sessionStorage.getItem("draft")).toBe("Half a thought");
});

test("of two tabs that were one, each gets back what was written there last, and the original keeps its name", async () => {
  tabStore.write("draft", "Here");
  const { state } = history;
  // The other one begins with the same session storage and history.
  const frame = document.body.appendChild(document.createElement("iframe"));
  const other = frame.contentWindow?.localStorage;
  const [copy = ""] = Object.keys(localStorage).filter((key) => key.startsWith("tabCopy"));
  const writeThere = (beganMs: number) =>
    other?.setItem(copy, JSON.stringify({ keptAtMs: Date.now() + 1000, beganMs, items: { draft: "There" } }));
  writeThere(performance.timeOrigin + 1);
  await expect.poll(() => localStorage.getItem(copy)).toContain("Here");
  expect(history.state.tab).toBe(state.tab);

  writeThere(performance.timeOrigin - 1);
  await expect.poll(() => history.state.tab).not.toBe(state.tab);
  const renamed = history.state;
  frame.remove();
  openAgain(state);
  expect(tabStore.read("draft")).toBe("There");
  openAgain(renamed);
  expect(tabStore.read("draft")).toBe("Here");
});
