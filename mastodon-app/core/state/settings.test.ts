/*
 * Checks how settings, shortcuts and the last notification go between `states` and the account's
 * storage, and what closing the sheets leaves open. `openPage` loads the modules anew over the
 * same storage, as a new page would; `stored` and `storeValue` look at that storage directly.
 * Changes are written by a valtio subscriber that runs in a microtask, so tests await a resolved
 * promise before they look at what was written.
 */
import type { mastodon } from "masto";
import { beforeEach, expect, it, vi } from "vitest";
import { createAccount, type MemoryStorage, stubStorage } from "../storage/testStorage.ts";

let localStorage: MemoryStorage;
let page: EventTarget;

beforeEach(() => {
  ({ localStorage } = stubStorage());
  localStorage.setItem(
    "accounts",
    JSON.stringify([createAccount("1", "a.example", { lastAccessedAt: Date.now() })]),
  );
  page = new EventTarget();
  // `settings.ts` listens for "storage" as it loads, so this must be in place before `openPage`.
  vi.stubGlobal("addEventListener", page.addEventListener.bind(page));
});

async function openPage() {
  // Without this a second `openPage` would give the same `states` again, and nothing would show
  // that values came from the storage.
  vi.resetModules();
  const [{ states, hideAllModals }, settings] = await Promise.all([
    import("./states.ts"),
    import("./settings.ts"),
  ]);
  return { states, hideAllModals, ...settings };
}

const stored = (key: string) => JSON.parse(localStorage.getItem(key) ?? "{}")["1@a.example"];
/**
 * Each key holds one object with a value per account; the other account's value is there to show
 * that only the current one's is taken.
 */
const storeValue = (key: string, value: unknown) =>
  localStorage.setItem(key, JSON.stringify({ "2@a.example": "other", "1@a.example": value }));

it("begins with the usual settings and writes only what is changed", async () => {
  const { states, loadAccountSettings } = await openPage();
  loadAccountSettings();
  const { settings } = states;
  const on = Object.entries(settings).flatMap(([name, value]) => (value === true ? name : []));
  expect(on).toEqual(["boostsCarousel", "contentTranslation", "autoHideBars"]);
  const before = localStorage.texts.size;
  // Not a boolean on purpose: it is turned into one when written, as the stored `true` below
  // shows.
  settings.autoRefresh = "yes" as never;
  settings.shortcutsViewMode = "multi-column";
  settings.shortcutsColumnsMode = true;
  settings.contentTranslationHideLanguages.push("de");
  states.shortcuts = [{ type: "following" }];
  states.notificationsLast = { id: "5" };
  await Promise.resolve();
  // Six members were changed, but `shortcutsColumnsMode` is only read and never written, which
  // leaves five new keys.
  expect(localStorage.texts.size - before).toBe(5);
  expect(stored("settings-autoRefresh")).toBe(true);
  expect(stored("settings-contentTranslationHideLanguages")).toEqual(["de"]);

  const next = await openPage();
  next.loadAccountSettings();
  expect(next.states.settings).toMatchObject({ autoRefresh: true, shortcutsViewMode: "multi-column" });
  expect(next.states.shortcuts).toEqual([{ type: "following" }]);
  expect(next.states.notificationsLast).toEqual({ id: "5" });
});

it("adds to what another tab has added meanwhile", async () => {
  storeValue("shortcuts", [{ type: "following" }]);
  const { states, loadAccountSettings } = await openPage();
  loadAccountSettings();
  // Written past the page, as another tab would; the page learns of it only through the event
  // below.
  storeValue("shortcuts", [{ type: "following" }, { type: "mentions" }]);
  storeValue("settings-contentTranslationHideLanguages", ["de"]);
  storeValue("settings-cloakMode", true);
  // Spied on only now, since `storeValue` itself calls `setItem`. Taking a value also notes its
  // text as known, so the subscriber finds nothing new to write back.
  const write = vi.spyOn(localStorage, "setItem");
  page.dispatchEvent(new Event("storage"));
  await Promise.resolve();
  expect(write).not.toHaveBeenCalled();
  expect(states.settings.cloakMode).toBe(true);
  // Had the page not taken "mentions" first, this would write its own older list over it.
  states.shortcuts.push({ type: "trending" });
  states.settings.contentTranslationHideLanguages.push("fr");
  await Promise.resolve();
  expect(stored("shortcuts").map(({ type }: { type: string }) => type)).toEqual([
    "following",
    "mentions",
    "trending",
  ]);
  expect(stored("settings-contentTranslationHideLanguages")).toEqual(["de", "fr"]);
});

it("keeps the user's shortcuts while others are on show", async () => {
  storeValue("shortcuts", [{ type: "following" }]);
  const { states, loadAccountSettings, holdShortcuts } = await openPage();
  loadAccountSettings();
  const release = holdShortcuts();
  // While held, neither the shortcuts nor their view mode is written; other settings still would
  // be.
  states.shortcuts = [{ type: "trending" }];
  states.settings.shortcutsViewMode = "tab-menu-bar";
  await Promise.resolve();
  expect(stored("shortcuts")).toEqual([{ type: "following" }]);
  // The last release loads the stored values again. The view mode returns to null, which equals
  // what is known, so no key is made for it.
  release();
  await Promise.resolve();
  expect(states.shortcuts).toEqual([{ type: "following" }]);
  expect(states.settings.shortcutsViewMode).toBeNull();
  expect(stored("settings-shortcutsViewMode")).toBeUndefined();
});

// Text that is no JSON, JSON that is no object, and a value of the wrong kind for the account:
// each gives way to the default, which is true for `autoHideBars`.
it.each(["abc", "5", '{"1@a.example": "text"}'])("starts with damaged shortcuts: %s", async (text) => {
  localStorage.setItem("shortcuts", text);
  localStorage.setItem("settings-autoHideBars", text);
  const { states, loadAccountSettings } = await openPage();
  loadAccountSettings();
  expect([states.shortcuts, states.settings.autoHideBars]).toEqual([[], true]);
});

it("closes every sheet, but a minimised composer and an edit stay, and what a closed one started from is forgotten", async () => {
  const { states, hideAllModals } = await openPage();
  globalThis.__COMPOSE__ = { uid: "1" };
  Object.assign(states, { showCompose: true, showSettings: true, composerState: { minimized: true } });
  hideAllModals();
  expect([states.showCompose, states.showSettings, globalThis.__COMPOSE__]).toEqual([
    true,
    false,
    { uid: "1" },
  ]);
  // No longer minimised, so the same call now closes the composer and clears `__COMPOSE__`.
  states.composerState.minimized = false;
  hideAllModals();
  expect([states.showCompose, globalThis.__COMPOSE__]).toEqual([false, null]);
  // An edit is minimised instead of closed, even though `minimized` was false before the call.
  states.showCompose = { editStatus: { id: "1" } as mastodon.v1.Status };
  hideAllModals();
  expect([Boolean(states.showCompose), states.composerState.minimized]).toEqual([true, true]);
});
