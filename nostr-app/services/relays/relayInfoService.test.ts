import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { RelayInfoRecord } from "../database/records.ts";
import { createRelayInfoService } from "./relayInfoService.ts";

/** Before the modules load that listen to it. */
const window = vi.hoisted(() => Object.assign(globalThis, { window: new EventTarget() }).window);

const URL = "wss://relay.example/";
const PUBKEY = "a".repeat(64);
const bare = { url: URL, shortUrl: "relay.example", supported_nips: [] };

const fetchPage = vi.fn<typeof fetch>();
beforeEach(() => void vi.stubGlobal("fetch", fetchPage));
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  fetchPage.mockReset();
});

function setUp(...records: RelayInfoRecord[]) {
  const stored = new Map(records.map((record) => [record.url, record]));
  const database = {
    getRelayInfo: async (url: string) => stored.get(url),
    putRelayInfo: async (info: RelayInfoRecord) => void stored.set(info.url, info),
  };
  return { stored, ...createRelayInfoService(database) };
}

const CASES: [name: string, answer: () => Response, info: object][] = [
  [
    "a whole one",
    () => Response.json({ name: "Relay", pubkey: PUBKEY, supported_nips: [50], limitation: {} }),
    { name: "Relay", pubkey: PUBKEY, supported_nips: [50], limitation: {} },
  ],
  [
    "one with odd members",
    () => Response.json({ name: {}, icon: 5, pubkey: "x", tags: [1], supported_nips: 11, software: "s" }),
    { software: "s" },
  ],
  [
    "one without an end",
    () => Response.json({ name: "n".repeat(600), tags: Array(200).fill("t") }),
    { name: "n".repeat(500), tags: Array(100).fill("t") },
  ],
  ["a list", () => Response.json(["Relay"]), {}],
  ["a web page", () => new Response("<p>Hello"), {}],
  ["no answer", () => Response.error(), {}],
];

test.each(CASES)("a relay's document: %s", async (_name, answer, info) => {
  fetchPage.mockImplementation(async () => answer());
  const { getRelayInfos, getRelayInfo, stored } = setUp();
  expect(await getRelayInfos([URL])).toEqual([{ ...bare, ...info }]);
  expect(await getRelayInfo(URL)).toBe(stored.get(URL));
  expect(fetchPage.mock.calls.map(([url]) => String(url))).toEqual(["https://relay.example/"]);
});

test("a stored record answers at once, and only a document takes its place", async () => {
  const old = { ...bare, name: "Old" };
  const { getRelayInfo, stored } = setUp(old);
  fetchPage.mockRejectedValueOnce(new Error("offline"));
  expect(await getRelayInfo(URL)).toEqual(old);
  await vi.waitFor(() => expect(fetchPage).toHaveBeenCalled());
  expect([await getRelayInfo(URL), stored.get(URL)]).toEqual([old, old]);

  const next = setUp(old);
  fetchPage.mockResolvedValueOnce(Response.json({ name: "New" }));
  expect(await next.getRelayInfo(URL)).toEqual(old);
  await vi.waitFor(async () => expect(await next.getRelayInfo(URL)).toEqual({ ...bare, name: "New" }));
  expect(next.stored.get(URL)).toMatchObject({ name: "New" });
});

test("a relay that could not be asked is asked again once the network is back", async () => {
  fetchPage.mockRejectedValueOnce(new Error("offline"));
  fetchPage.mockImplementation(async () => Response.json({ name: "Relay" }));
  const { getRelayInfo, listenRefreshed } = setUp();
  const listener = vi.fn();
  listenRefreshed(listener);
  expect(await getRelayInfo(URL)).toEqual(bare);
  window.dispatchEvent(new Event("online"));
  const info = { ...bare, name: "Relay" };
  await vi.waitFor(() => expect(listener).toHaveBeenCalledWith(info));
  expect(await getRelayInfo(URL)).toEqual(info);
  fetchPage.mockClear();
  window.dispatchEvent(new Event("online"));
  expect(fetchPage).not.toHaveBeenCalled();
});

test("collections are fetched once, without malformed ones", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  const collection = { id: "1", name: "Some", relays: [URL] };
  fetchPage.mockResolvedValueOnce(Response.json({ collections: [collection, { id: 2 }, null] }));
  const { getAwesomeRelayCollections } = setUp();
  expect(await Promise.all([getAwesomeRelayCollections(), getAwesomeRelayCollections()])).toEqual([
    [collection],
    [collection],
  ]);
  fetchPage.mockResolvedValueOnce(new Response("", { status: 500 }));
  const other = setUp();
  expect(await other.getAwesomeRelayCollections()).toEqual([]);
  fetchPage.mockResolvedValueOnce(Response.json({ collections: [collection] }));
  expect(await other.getAwesomeRelayCollections()).toEqual([collection]);
  expect(fetchPage).toHaveBeenCalledTimes(3);
});
