import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Router } from "../../router.ts";
import { forgetUnsentOf, keepUnsent, keepUnsentFor, readUnsent, takeUpTab } from "../../utils.ts";

const startAddress = window.location.href;
const router = new Router();
router.mount(document.createElement("div"));

/** A tab with this history, as a browser opens it that has been ended. */
function openAgain(state: unknown): void {
  sessionStorage.clear();
  window.history.replaceState(state, "");
  takeUpTab();
}

beforeEach(async () => {
  openAgain(null);
  keepUnsentFor("did:ana");
  await router.load("/here");
});
afterEach(() => {
  vi.useRealTimers();
  localStorage.clear();
  sessionStorage.clear();
  window.history.replaceState(null, "", startAddress);
});

test("what is being written is there again after the browser's end, on whichever page, and nowhere else", async () => {
  sessionStorage.setItem("account", "ana");
  keepUnsent("message/1", "Half a thought");
  await router.go("/elsewhere");
  const { state } = window.history;
  openAgain(null);
  expect(readUnsent("message/1")).toBeNull();
  keepUnsent("message/1", "Another tab's");
  openAgain(state);
  expect([readUnsent("message/1"), sessionStorage.getItem("account")]).toEqual(["Half a thought", "ana"]);
});

test("a page that is loaded anew keeps what its tab holds", () => {
  keepUnsent("message/1", "Half a thought");
  sessionStorage.setItem("later", "yes");
  takeUpTab();
  expect([readUnsent("message/1"), sessionStorage.getItem("later")]).toEqual(["Half a thought", "yes"]);
});

test("what was sent, signed out or left for weeks doesn't come back", () => {
  const { state } = window.history;
  keepUnsent("message/1", "Sent");
  keepUnsent("message/1", null);
  openAgain(state);
  expect(readUnsent("message/1")).toBeNull();

  keepUnsent("message/1", "Ana's");
  openAgain(null);
  forgetUnsentOf("did:ana");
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
