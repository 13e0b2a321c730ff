import { expect, test, vi } from "vitest";
import { DEFAULT_SHOW_KINDS } from "../constants/kinds.ts";
import { StorageKey } from "../constants/storageKeys.ts";
import { DEFAULT_FEED_TABS, DEFAULT_NOTIFICATION_TABS } from "../constants/tabs.ts";
import { createLocalStorageService, type LocalStorageService } from "./localStorageService.ts";
import { createTestDevice } from "./testStorage.ts";

const minute = 60_000;
const now = 100 * minute;

function startWith(entries: Record<string, string>) {
  const device = createTestDevice({ entries: new Map(Object.entries(entries)) });
  return { device, service: createLocalStorageService({ ...device, getNow: () => now }) };
}

test("a new device starts with the defaults and remembers their versions", () => {
  const { device, service } = startWith({});
  expect(Object.fromEntries(device.entries)).toEqual({
    notificationTabsVersion: "3",
    relaySets: "[]",
    nsfwDisplayPolicy: "hide_content",
    showKinds: JSON.stringify(DEFAULT_SHOW_KINDS),
    showKindsVersion: "4",
  });
  expect(service.getDefaultRelayUrls()).toHaveLength(4);
  expect(service.getCurrentAccount()).toBeNull();
});

const tab = (id: string, filters: string[], more = {}) => ({ id, label: id, filters, ...more });

test.each<[string, Record<string, unknown>, (service: LocalStorageService) => unknown, unknown]>([
  [
    "kinds without a version",
    { showKinds: [1, 6] },
    (s) => s.getShowKinds(),
    [1, 6, 21, 22, 34235, 34236, 16],
  ],
  ["kinds of version 3", { showKinds: [1, 6], showKindsVersion: 3 }, (s) => s.getShowKinds(), [1, 6, 16]],
  ["a former kind", { showKinds: [24236], showKindsVersion: 2 }, (s) => s.getShowKinds(), [34236]],
  [
    "a feed without kinds of its own",
    { showKindsMap: { a: [7] } },
    (s) => s.getShowKindsForFeed("b"),
    DEFAULT_SHOW_KINDS,
  ],
  ["work that is too hard", { defaultMinPow: 29 }, (s) => s.getDefaultMinPow(), null],
  ["work that is no whole number", { defaultMinPow: 2.5 }, (s) => s.getDefaultMinPow(), null],
  ["no work", { defaultMinPow: 0 }, (s) => s.getDefaultMinPow(), 0],
  ["trust of earlier switches", { hideUntrustedNotes: true }, (s) => s.getMinTrustScore(), 100],
  ["trust set since", { hideUntrustedNotes: true, minTrustScore: 0 }, (s) => s.getMinTrustScore(), 0],
  ["impossible trust", { minTrustScore: 150 }, (s) => s.getMinTrustScore(), 0],
  [
    "an earlier switch for sensitive notes",
    { defaultShowNsfw: true },
    (s) => s.getNsfwDisplayPolicy(),
    "show",
  ],
  [
    "a custom emoji",
    { quickReactionEmoji: { shortcode: "x", url: "u" } },
    (s) => s.getQuickReactionEmoji(),
    { shortcode: "x", url: "u" },
  ],
  ["a list with a number in it", { mutedWords: ["a", 1] }, (s) => s.getMutedWords(), []],
  ["an empty list of relays", { searchRelayUrls: [] }, (s) => s.getSearchRelayUrls().length, 3],
  ["tabs that are none", { feedTabs: [{ id: "" }, { id: "x" }] }, (s) => s.getFeedTabs(), DEFAULT_FEED_TABS],
  [
    "hidden tabs alone",
    { notificationTabs: [tab("all", [], { hidden: true })] },
    (s) => s.getNotificationTabs(),
    DEFAULT_NOTIFICATION_TABS,
  ],
  [
    "two tabs of one name",
    { notificationTabs: [tab("all", []), tab("all", [])] },
    (s) => s.getNotificationTabs(),
    DEFAULT_NOTIFICATION_TABS,
  ],
  [
    "requests without times",
    { processedSyncRequestIds: ["a", { id: "b", processedAt: now - 11 * minute }, { id: "c" }, 5] },
    (s) => s.getProcessedSyncRequestIds(),
    ["a", "c"],
  ],
])("%s", (_, stored, read, value) => {
  const entries = Object.entries(stored).map(([key, entry]) => [key, JSON.stringify(entry)]);
  expect(read(startWith(Object.fromEntries(entries)).service)).toEqual(value);
});

test("tabs gain the filters that came later, and keep them at the next start", () => {
  const stored = JSON.stringify([
    tab("all", ["zaps", "mentions"]),
    tab("mentions", ["gone"], { label: "Mine" }),
  ]);
  const { device, service } = startWith({ notificationTabs: stored, notificationTabsVersion: "1" });
  const tabs = [
    {
      id: "all",
      builtin: "all",
      label: "All",
      filters: ["mentions", "zaps", "pollResponses"],
      hidden: false,
    },
    { id: "mentions", builtin: "mentions", label: "Mentions", filters: ["highlights"], hidden: false },
  ];
  expect(service.getNotificationTabs()).toEqual(tabs);
  expect(createLocalStorageService(device).getNotificationTabs()).toEqual(tabs);
});

test("what can't be read never keeps the client from starting", () => {
  const entries = Object.fromEntries(Object.values(StorageKey).map((key) => [key, "{broken"]));
  const { service } = startWith({ ...entries, relayGroups: "{broken" });
  expect(service.getAccounts()).toEqual([]);
  expect(service.getThemeSetting()).toBe("system");
  expect(service.getShowKinds()).toEqual(DEFAULT_SHOW_KINDS);
});

test("a device that refuses everything still serves until the page closes", () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const refuse = () => {
    throw new DOMException("full", "QuotaExceededError");
  };
  const service = createLocalStorageService({
    storage: { getItem: refuse, setItem: refuse, removeItem: refuse },
  });
  service.setAutoplay(false);
  service.setMutedWords(["one"]);
  service.setLastReadNotificationTime("anna", 5);
  service.setLastReadNotificationTime("ben", 6);
  expect(service.getAutoplay()).toBe(false);
  expect(service.getMutedWords()).toEqual(["one"]);
  expect([service.getLastReadNotificationTime("anna"), service.getLastReadNotificationTime("cleo")]).toEqual([
    5, 0,
  ]);
  vi.restoreAllMocks();
});

test("words that two tabs mute or unmute at the same moment all count", () => {
  const device = createTestDevice({ entries: new Map([["mutedWords", '["one","two"]']]) });
  const [first, second] = [createLocalStorageService(device), createLocalStorageService(device)];
  first.setMutedWords(["one", "two", "three"]);
  second.setMutedWords(["two", "four"]);
  expect(second.getMutedWords()).toEqual(["two", "three", "four"]);
});

test("searches are kept once each, the newest first, twenty at most", () => {
  const { device, service } = startWith({});
  for (let count = 0; count <= 20; count++) service.addSearchHistory(`search ${count}`);
  service.addSearchHistory("");
  service.addSearchHistory("search 5");
  expect(service.getSearchHistory()).toHaveLength(20);
  expect(service.getSearchHistory().slice(0, 2)).toEqual(["search 5", "search 20"]);
  service.removeSearchHistory(0);
  expect(service.getSearchHistory()).not.toContain("search 5");
  service.clearSearchHistory();
  expect(device.entries.has("searchHistory")).toBe(false);
});
