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
  expect(Object.keys(localStorage)).toEqual(["accounts"]);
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
  listAccounts(BEN);
  forgetSignedOutTexts();
  // What is written later brings nothing back.
  tabStore.write("visitor", "Nobody's");
  openAgain(state);
  expect({ ...sessionStorage }).toEqual({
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

test("of two tabs that were one, each gets back what was written there last", async () => {
  tabStore.write("draft", "Begun");
  const { state } = history;
  // The other one begins with the same session storage and history.
  const frame = document.body.appendChild(document.createElement("iframe"));
  const duplicate = frame.contentWindow?.localStorage;
  const [copy = ""] = Object.keys(localStorage).filter((key) => key.startsWith("tabCopy"));
  tabStore.write("draft", "Here");
  duplicate?.setItem(copy, JSON.stringify({ keptAtMs: Date.now(), items: { draft: "There" } }));
  await expect.poll(() => history.state.tab).not.toBe(state.tab);
  const renamed = history.state;
  frame.remove();
  openAgain(state);
  expect(tabStore.read("draft")).toBe("There");
  openAgain(renamed);
  expect(tabStore.read("draft")).toBe("Here");
});
