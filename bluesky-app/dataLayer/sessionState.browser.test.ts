/*
 * Runs the session state against the browser's real localStorage: a selection is set or planted
 * there, a fresh state is created, and both its value and what remains in storage are compared.
 * Storage outlives a test, so it is cleared before and after each one.
 */
import { afterEach, beforeEach, expect, it } from "vitest";
import { createSessionState, LEGACY_SELECTED_FEED_URI_STORAGE_KEY } from "./sessionState.ts";

/**
 * Must match the key that createSessionState builds from the did in SESSION.
 */
const KEY = "session-state:did:plc:me";
const SESSION = { did: "did:plc:me" };
const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));

beforeEach(() => {
  localStorage.clear();
});
afterEach(() => {
  localStorage.clear();
});

it("keeps the selected feed for the account, and nothing when none is left", async () => {
  const state = createSessionState(SESSION);
  state.$selectedFeedUri.set("at://feed");
  await nextFrame();
  await nextFrame();
  expect(localStorage.getItem(KEY)).toBe('{"selectedFeedUri":"at://feed"}');
  // A second state has only storage to read from, so this proves the round trip.
  expect(createSessionState(SESSION).$selectedFeedUri.get()).toBe("at://feed");
  expect(createSessionState({ did: "did:plc:other" }).$selectedFeedUri.get()).toBeNull();
  state.$selectedFeedUri.set(null);
  await nextFrame();
  await nextFrame();
  expect(localStorage.getItem(KEY)).toBeNull();
});

it.each([
  ["moves the selection of earlier versions", '"at://old"', null, "at://old", null],
  ["forgets an unreadable one", "at://old", null, null, null],
  ["leaves it alone when the account has its own", '"at://old"', "at://new", "at://new", '"at://old"'],
])("%s", (_name, legacy, own, selected, legacyLeft) => {
  localStorage.setItem(LEGACY_SELECTED_FEED_URI_STORAGE_KEY, legacy);
  if (own) localStorage.setItem(KEY, JSON.stringify({ selectedFeedUri: own }));
  expect(createSessionState(SESSION).$selectedFeedUri.get()).toBe(selected);
  expect(localStorage.getItem(LEGACY_SELECTED_FEED_URI_STORAGE_KEY)).toBe(legacyLeft);
});

it("stores nothing for signed-out readers", async () => {
  createSessionState(null).$selectedFeedUri.set("at://feed");
  await nextFrame();
  await nextFrame();
  expect(localStorage).toHaveLength(0);
});
