import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Router } from "../router.ts";
import { forgetUnsentOf, keepUnsent, keepUnsentFor, readUnsent, setTabAccount, takeUpTab } from "../utils.ts";

const startAddress = window.location.href;
const router = new Router();
router.mount(document.createElement("div"));
const signedIn = new Set<string>();

/** A tab with this history, as a browser opens it that has been ended. */
function openAgain(state: unknown): void {
  sessionStorage.clear();
  window.history.replaceState(state, "");
  takeUpTab();
}

function signIn(did: string): void {
  signedIn.add(did);
  setTabAccount(did);
  keepUnsentFor(did, () => signedIn.has(did));
}

/** The browser gives the tab the session storage of an earlier visit. */
function goBackTo(older: object): void {
  sessionStorage.clear();
  Object.assign(sessionStorage, older);
}

/** What a tab with this session storage writes as its page begins, and this one hears. */
function beginElsewhere(older: Record<string, string>, beganMs: number): void {
  const here = { ...sessionStorage };
  goBackTo(older);
  vi.spyOn(performance, "timeOrigin", "get").mockReturnValue(beganMs);
  vi.spyOn(Date, "now").mockReturnValue(Number(here["tab-copied-at"]) + 1000);
  setTabAccount("did:ana");
  vi.restoreAllMocks();
  goBackTo(here);
  const key = `tab-copy/account/${older.tab}`;
  window.dispatchEvent(new StorageEvent("storage", { key, newValue: localStorage.getItem(key) }));
}

beforeEach(async () => {
  openAgain(null);
  signIn("did:ana");
  await router.load("/here");
});
afterEach(() => {
  vi.useRealTimers();
  localStorage.clear();
  sessionStorage.clear();
  window.history.replaceState(null, "", startAddress);
});

test("what is being written is there again after the browser's end, on whichever page, and nowhere else", async () => {
  keepUnsent("message/1", "Half a thought");
  sessionStorage.setItem("sign-in", "secret");
  await router.go("/elsewhere");
  const { state } = window.history;
  openAgain(null);
  expect(readUnsent("message/1")).toBeNull();
  keepUnsent("message/1", "Another tab's");
  openAgain(state);
  expect(readUnsent("message/1")).toBe("Half a thought");
  expect(sessionStorage.getItem("oauth_current_did")).toBe("did:ana");
  expect(sessionStorage.getItem("sign-in")).toBeNull();
});

test("a page that was drawn before anybody asked for it keeps its tab's name and account", async () => {
  await router.go("/elsewhere");
  const kept = { ...sessionStorage };
  sessionStorage.clear();
  document.dispatchEvent(new Event("prerenderingchange"));
  expect({ ...sessionStorage }).toEqual(kept);
  // Where the tab had a name already the entry gets that one.
  takeUpTab();
  sessionStorage.setItem("tab", "elder");
  document.dispatchEvent(new Event("prerenderingchange"));
  expect(window.history.state.tab).toBe("elder did:ana");
});

test("a page that is loaded anew keeps what its tab holds, and its history entry gets the tab's name", async () => {
  keepUnsent("message/1", "Half a thought");
  sessionStorage.setItem("later", "yes");
  window.history.replaceState({ page: "/here" }, "");
  takeUpTab();
  expect([readUnsent("message/1"), sessionStorage.getItem("later")]).toEqual(["Half a thought", "yes"]);
  await router.load("/here");
  openAgain(window.history.state);
  expect(readUnsent("message/1")).toBe("Half a thought");
});

test("a tab that gets an older session storage goes on with its newest words and account", () => {
  keepUnsent("message/1", "Half a thought");
  keepUnsent("message/2", "Sent later");
  const older = { ...sessionStorage };
  keepUnsent("message/1", "A thought");
  keepUnsent("message/2", null);
  setTabAccount("did:ben");
  const newest = { ...sessionStorage };
  goBackTo(older);
  takeUpTab();
  expect({ ...sessionStorage }).toEqual(newest);
  // Back brings a page again with the storage that it had.
  goBackTo(older);
  window.dispatchEvent(new PageTransitionEvent("pageshow", { persisted: true }));
  expect({ ...sessionStorage }).toEqual(newest);

  keepUnsent("message/1", null);
  goBackTo(older);
  takeUpTab();
  expect(readUnsent("message/1")).toBeNull();
});

test("of a tab and its duplicate each keeps its own account and words, and the original its name", () => {
  keepUnsent("message/1", "Half a thought");
  const original = { ...sessionStorage };
  const readCopy = () => localStorage.getItem(`tab-copy/account/${original.tab}`);
  beginElsewhere(original, performance.timeOrigin + 1000);
  expect(sessionStorage.getItem("tab")).toBe(original.tab);
  expect(readCopy()).toContain(`${performance.timeOrigin}`);
  expect(JSON.parse(readCopy() ?? "").copiedAtMs).toBeGreaterThan(Number(original["tab-copied-at"]) + 1000);

  beginElsewhere(original, performance.timeOrigin - 1000);
  expect(sessionStorage.getItem("tab")).not.toBe(original.tab);
  setTabAccount("did:ben");
  keepUnsent("message/1", "The duplicate's");
  expect(readCopy()).toContain("did:ana");
  openAgain({ tab: `${original.tab} did:ana` });
  expect(readUnsent("message/1")).toBe("Half a thought");
});

test("a duplicate is told from its original also where the host app has signed in", () => {
  localStorage.clear();
  sessionStorage.removeItem("oauth_current_did");
  keepUnsentFor("did:ana", () => true);
  const { tab } = sessionStorage;
  const key = `tab-copy/account/${tab}`;
  sessionStorage.removeItem("tab-copied-at");
  window.dispatchEvent(new StorageEvent("storage", { key, newValue: localStorage.getItem(key) }));
  expect(sessionStorage.getItem("tab")).not.toBe(tab);
});

test("signing out in another tab drops that account's words, and only those", () => {
  keepUnsent("message/1", "Ana's");
  localStorage.setItem("unsent/did:ana/message/1", "Ana's, in the installed client");
  signIn("did:ben");
  keepUnsent("message/1", "Ben's");
  const { state } = window.history;
  signedIn.delete("did:ana");
  forgetUnsentOf("did:ana");
  expect(JSON.stringify(localStorage)).not.toContain("Ana's");
  openAgain(state);
  expect(readUnsent("message/1")).toBe("Ben's");
  signIn("did:ana");
  expect(readUnsent("message/1")).toBeNull();
});

test("what was sent or left for weeks doesn't come back", () => {
  const { state } = window.history;
  keepUnsent("message/1", "Sent");
  keepUnsent("message/1", null);
  openAgain(state);
  expect(readUnsent("message/1")).toBeNull();

  keepUnsent("message/1", "Old");
  vi.useFakeTimers({ now: Date.now() + 29 * 24 * 60 * 60 * 1000 });
  openAgain(state);
  expect(readUnsent("message/1")).toBeNull();
  expect(Object.keys(localStorage)).toEqual([]);
});

test("a device without room keeps it for the tab, as before", () => {
  vi.spyOn(Storage.prototype, "setItem").mockImplementation(function (this: Storage, key, text) {
    if (this === localStorage) throw new DOMException("Full", "QuotaExceededError");
    this[key] = text;
  });
  keepUnsent("message/1", "Half a thought");
  vi.restoreAllMocks();
  expect(readUnsent("message/1")).toBe("Half a thought");
});
