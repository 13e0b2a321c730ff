/*
 * Tries the stored choice of app view with the browser's real localStorage and address. A valid
 * choice must come back as it was set, and stored text that can't be used must give the default.
 * The reset by address is opened twice, first with the reader's refusal and then with consent.
 * Storage and address outlive a test, so the hooks clear the key and put the page's own address
 * back.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { AppViewConfig } from "../core/config.ts";
import { getAppViewConfig, handleAppViewResetQueryParam, setAppViewConfig } from "./appViewConfig.ts";

const KEY = "appview-config";
const address = location.href;
const { id, appViewServiceDid, chatServiceDid } = AppViewConfig.BLUESKY;
/**
 * Reading gives just these three members, so the preset is cut down to them before it is compared.
 */
const defaultChoice = { id, appViewServiceDid, chatServiceDid };
const custom = {
  id: "custom",
  appViewServiceDid: "did:web:a.example#bsky_appview",
  chatServiceDid: "did:plc:b#chat",
};

beforeEach(() => localStorage.removeItem(KEY));
afterEach(() => {
  vi.restoreAllMocks();
  localStorage.removeItem(KEY);
  history.replaceState(history.state, "", address);
});

test("a stored choice is kept with its three members, others are refused", () => {
  setAppViewConfig({ ...custom, displayName: "Mine" });
  expect(localStorage.getItem(KEY)).toBe(JSON.stringify(custom));
  expect(getAppViewConfig()).toEqual(custom);
  // The check comes before the write, so a refused choice leaves the earlier one in place.
  expect(() => setAppViewConfig({ ...custom, chatServiceDid: "" })).toThrow("Invalid app view config");
  expect(getAppViewConfig()).toEqual(custom);
});

test.each([
  null,
  "{not JSON",
  "null",
  JSON.stringify({ ...custom, id: "unknown" }),
  JSON.stringify({ ...custom, chatServiceDid: "" }),
  JSON.stringify({ ...custom, appViewServiceDid: 5 }),
  JSON.stringify({ ...custom, appViewServiceDid: "hello" }),
  JSON.stringify({ ...custom, chatServiceDid: "did:web:a.example" }),
])("the stored text %s gives the default", (stored) => {
  // setItem would store null as the text "null", which is a row of its own; here null means that
  // nothing is stored.
  if (stored !== null) localStorage.setItem(KEY, stored);
  expect(getAppViewConfig()).toEqual(defaultChoice);
});

test.each([
  ["/?reset-appview", "/"],
  ["/search?q=a&reset-appview=1&reset-appview&tab=b#top", "/search?q=a&tab=b#top"],
  // A browser reads a path that begins so as another host.
  [`${location.origin}//odd.example?reset-appview`, "//odd.example"],
])("the address %s resets the choice and becomes %s", (opened, left) => {
  setAppViewConfig(custom);
  const confirm = vi.spyOn(window, "confirm").mockReturnValue(false);
  history.replaceState(history.state, "", opened);
  // True says that the address had the parameter, not that anything was reset: the reader refused,
  // and the custom choice is still there.
  expect(handleAppViewResetQueryParam()).toBe(true);
  expect(getAppViewConfig()).toEqual(custom);
  confirm.mockReturnValue(true);
  // The refused call has already taken the parameter out of the address, so it is put back for the
  // second try.
  history.replaceState(history.state, "", opened);
  const entries = history.length;
  expect(handleAppViewResetQueryParam()).toBe(true);
  expect(location.href).toBe(location.origin + left);
  // The address is replaced and not added to the history, so going back doesn't ask again.
  expect(history.length).toBe(entries);
  expect(getAppViewConfig()).toEqual(defaultChoice);
  expect(handleAppViewResetQueryParam()).toBe(false);
});
