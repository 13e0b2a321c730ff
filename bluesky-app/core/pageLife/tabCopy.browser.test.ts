import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Router } from "../router.ts";
import { forgetUnsentOf, keepUnsent, keepUnsentFor, readUnsent, takeUpTab } from "../utils.ts";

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
  sessionStorage.setItem("oauth_current_did", did);
  keepUnsentFor(did, () => signedIn.has(did));
}

/** What the page hears after another one has changed the copies. */
function changeElsewhere(change: () => void): void {
  const before = { ...localStorage };
  change();
  for (const key of Object.keys(before))
    if (localStorage.getItem(key) !== before[key]) window.dispatchEvent(new StorageEvent("storage", { key }));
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

test("of a tab and its duplicate each gets back its own", () => {
  keepUnsent("message/1", "Half a thought");
  const { state } = window.history;
  changeElsewhere(() => {
    const [key = ""] = Object.keys(localStorage);
    localStorage.setItem(key, (localStorage.getItem(key) ?? "").replace("Half a thought", "The duplicate's"));
  });
  const { state: newState } = window.history;
  openAgain(newState);
  expect(readUnsent("message/1")).toBe("Half a thought");
  openAgain(state);
  expect(readUnsent("message/1")).toBe("The duplicate's");
});

test("signing out in another tab drops that account's words, and only those", () => {
  keepUnsent("message/1", "Ana's");
  localStorage.setItem("unsent/did:ana/message/1", "Ana's, in the installed client");
  signIn("did:ben");
  keepUnsent("message/1", "Ben's");
  const { state } = window.history;
  changeElsewhere(() => {
    signedIn.delete("did:ana");
    forgetUnsentOf("did:ana");
  });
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
