/*
 * Runs the cache of the user's lists against a stubbed server and storage, on a clock that moves
 * only when a test passes time. The modules are loaded anew before each test, so no memoized
 * answer or change count goes from one to the next. Assigning `onServer` changes what the next
 * request gets, while `requests` shows how many were made. An answer is stored by a timer 1 ms
 * after it came, so tests pass a little time before they count on stored lists.
 */
import type { mastodon } from "masto";
import { beforeEach, expect, test, vi } from "vitest";
import { stubServer } from "../api/testServer.ts";
import { createAccount, stubStorage } from "../storage/testStorage.ts";
import { passTime } from "../util/testClock.ts";

const DAY_MS = 86_400_000;
const createList = (id: string, title: string) => ({ id, title }) as mastodon.v1.List;

let lists: typeof import("./lists.ts");
let onServer: mastodon.v1.List[];
let page: EventTarget;
let requests: ReturnType<typeof stubServer>;

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"] });
  vi.resetModules();
  stubStorage();
  const accounts = await import("../storage/accounts.ts");
  await accounts.saveAccount(createAccount("1", "a.example"));
  accounts.setCurrentAccountID("1", "a.example");
  page = new EventTarget();
  // `lists.ts` adds its "storage" listener while it loads, so the stub has to stand before the
  // import below.
  vi.stubGlobal("addEventListener", page.addEventListener.bind(page));
  lists = await import("./lists.ts");
  // Out of title order on purpose: the expected "Boats", "Tea" proves the sorting.
  onServer = [createList("2", "Tea"), createList("1", "Boats")];
  requests = stubServer(() => onServer);
  return () => vi.useRealTimers();
});

const readTitles = async () => (await lists.getLists()).map(({ title }) => title);

test("the lists are asked for once a day, and the old ones are there at once", async () => {
  expect(await readTitles()).toEqual(["Boats", "Tea"]);
  await passTime(23 * 3_600_000);
  await readTitles();
  expect(requests).toHaveLength(1);
  onServer = [createList("3", "Ferries")];
  // The stored lists are now 47 hours old, past the limit of 24: the next read still gives them,
  // but starts a request behind them.
  await passTime(DAY_MS);
  expect(await readTitles()).toEqual(["Boats", "Tea"]);
  await passTime(100);
  expect(await readTitles()).toEqual(["Ferries"]);
});

test("lists that were kept while the device's clock was a year ahead are asked for again", async () => {
  const { store } = await import("../storage/store.ts");
  // A time ahead of the clock is read as 0, so these lists count as too old and the first read
  // asks the server.
  store.account.set("lists", { lists: [createList("9", "Old")], updatedAt: Date.now() + 365 * DAY_MS });
  await readTitles();
  await passTime(100);
  expect(await readTitles()).toEqual(["Boats", "Tea"]);
});

test("a list that another tab has just made is asked for", async () => {
  await lists.fetchLists();
  onServer = [...onServer, createList("3", "Ferries")];
  // Clears the memoized answer, which would otherwise hold for a minute and give two lists below.
  page.dispatchEvent(Object.assign(new Event("storage"), { key: "lists" }));
  expect(await lists.fetchLists()).toHaveLength(3);
});

test("after the only list is deleted there is none, here and after a refresh", async () => {
  onServer = [createList("1", "Boats")];
  await lists.getLists();
  await passTime(10);
  onServer = [];
  await lists.removeListFromCache("1");
  expect(await readTitles()).toEqual([]);
});

test("a list that is gone has no name, though the service worker has kept one", async () => {
  const kept = new Set(["api-extended"]);
  vi.stubGlobal("caches", { delete: async (name: string) => kept.delete(name) });
  stubServer(() => (kept.size > 0 ? createList("1", "Boats") : null));
  expect(await lists.getListTitle("1")).toBe("Boats");
  // Nothing is stored here, so the title comes from the memoized single request. Both that memo
  // and the kept answer must go before the server's null gets through.
  await lists.removeListFromCache("1");
  await expect(lists.getListTitle("1")).rejects.toThrow();
});

test("a list is gone also when the browser doesn't get round to its cache", async () => {
  vi.stubGlobal("caches", { delete: () => new Promise(() => {}) });
  await lists.getLists();
  await passTime(10);
  // Not awaited: the removal waits up to 2000 ms on the faked clock, which only the next line
  // moves.
  void lists.removeListFromCache("1");
  await passTime(5000);
  expect(await readTitles()).toEqual(["Tea"]);
});

test("a list made while the lists are being refreshed stays", async () => {
  await lists.getLists();
  await passTime(2 * DAY_MS);
  await lists.getLists();
  // Raises `listChanges` while the refresh is under way, so its answer, which lacks "Archive", is
  // not stored over this list.
  lists.addListToCache(createList("9", "Archive"));
  await passTime(100);
  expect(await readTitles()).toEqual(["Archive", "Boats", "Tea"]);
});

test("a list made while the lists are first asked for is there as well", async () => {
  const first = lists.getLists();
  // No lists are known yet, so nothing is stored; the raised count keeps the first answer out as
  // well, and the last read asks again.
  lists.addListToCache(createList("9", "Archive"));
  await first;
  await passTime(100);
  onServer = [...onServer, createList("9", "Archive")];
  expect(await readTitles()).toEqual(["Archive", "Boats", "Tea"]);
});
