import type { NostrEvent } from "nostr-tools/core";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createFakeEvent } from "../events/createFakeEvent.ts";
import { localStorageService } from "../settings/localStorageService.ts";
import { createRelayChoice } from "./relayChoice.ts";

const ME = "a".repeat(64);
const BOB = "b".repeat(64);
const DEFAULTS = ["wss://default/"];

beforeEach(() => void vi.spyOn(localStorageService, "getDefaultRelayUrls").mockReturnValue(DEFAULTS));
afterEach(() => void vi.restoreAllMocks());

/** Everybody writes to relays of his own and reads on others. */
function setUp(writeRelays: Record<string, string[]> = {}) {
  const fetchRelayList = async (pubkey: string) => ({
    write: writeRelays[pubkey] ?? [`wss://write-${pubkey[0]}/`],
    read: [1, 2, 3, 4, 5, 6].map((index) => `wss://read-${pubkey[0]}${index}/`),
    originalRelays: [],
  });
  const fetchRelayLists = (pubkeys: string[]) => Promise.all(pubkeys.map(fetchRelayList));
  return createRelayChoice({
    fetchRelayList,
    fetchRelayLists,
    fetchNewestRelayLists: fetchRelayLists,
    getSeenEventRelayUrls: (id) => (id === "seen" ? ["wss://seen/"] : []),
  });
}

const READ_BY_BOB = [1, 2, 3, 4, 5].map((index) => `wss://read-b${index}/`);

const CASES: [name: string, event: Partial<NostrEvent>, options: object, urls: string[]][] = [
  ["a note", {}, {}, ["wss://write-a/"]],
  [
    "a reply",
    {
      tags: [
        ["p", BOB],
        ["p", "no key"],
      ],
    },
    {},
    ["wss://write-a/", ...READ_BY_BOB],
  ],
  ["a reply to a root", { tags: [["e", "1", "", "root", BOB]] }, {}, ["wss://write-a/", ...READ_BY_BOB]],
  [
    "a reply to an article",
    { tags: [["a", `30023:${BOB}:x:y`, "", "root"]] },
    {},
    ["wss://write-a/", ...READ_BY_BOB],
  ],
  ["a follow list", { kind: 3, tags: [["p", BOB]] }, {}, ["wss://write-a/", ...DEFAULTS]],
  ["a mute list", { kind: 10000, tags: [["p", BOB]] }, {}, ["wss://write-a/"]],
  ["a comment on a page", { kind: 1111, tags: [["I", "https://x/"]] }, {}, ["wss://write-a/", ...DEFAULTS]],
  ["chosen relays", { tags: [["p", BOB]] }, { specifiedRelayUrls: ["wss://x/", "wss://x/"] }, ["wss://x/"]],
  ["further relays", {}, { additionalRelayUrls: ["wss://x/"] }, ["wss://x/", "wss://write-a/"]],
  ["a one-off key", {}, { skipAuthorRelayLookup: true }, DEFAULTS],
  [
    "a report",
    {
      kind: 1984,
      tags: [
        ["e", "seen"],
        ["p", BOB],
      ],
    },
    {},
    ["wss://seen/"],
  ],
  ["a report of an unseen event", { kind: 1984, tags: [["e", "unseen"]] }, {}, []],
];

test("a reply goes where its reader has moved to, whatever is stored", async () => {
  const listOf = (url: string) => [{ read: [url], write: [url], originalRelays: [] }];
  const { determineTargetRelays } = createRelayChoice({
    fetchRelayList: async () => ({ read: [], write: [], originalRelays: [] }),
    fetchRelayLists: async () => listOf("wss://left/"),
    fetchNewestRelayLists: async () => listOf("wss://new/"),
    getSeenEventRelayUrls: () => [],
  });
  const reply = createFakeEvent({ pubkey: ME, tags: [["p", BOB]] });
  expect(await determineTargetRelays(reply)).toEqual(["wss://new/"]);
});

test.each(CASES)("%s goes to the right relays", async (_name, event, options, urls) => {
  const { determineTargetRelays } = setUp();
  expect(await determineTargetRelays(createFakeEvent({ pubkey: ME, ...event }), options)).toEqual(urls);
});

test("each relay is asked for the authors who write there, without small relays that add nobody", async () => {
  const pubkeys = Array.from({ length: 14 }, (_, index) => index.toString(16).repeat(64));
  const writeRelays = pubkeys.map((pubkey, index) => [
    pubkey,
    ["wss://all/", "wss://most/", `wss://own-${index}/`],
  ]);
  const { generateSubRequestsForPubkeys } = setUp({
    ...Object.fromEntries(writeRelays),
    [BOB]: ["wss://bob/"],
  });
  const requests = await generateSubRequestsForPubkeys([...pubkeys.filter((pubkey) => pubkey !== BOB), BOB]);
  expect(requests.map(({ urls, filter }) => [urls, filter.authors?.length])).toEqual([
    [["wss://all/"], 13],
    [["wss://most/"], 13],
    [["wss://bob/"], 1],
  ]);
});

test("a filter is asked for where its people are", async () => {
  const { determineRelaysByFilter } = setUp();
  expect(await determineRelaysByFilter({ authors: [ME, BOB] })).toEqual(["wss://write-a/", "wss://write-b/"]);
  expect(await determineRelaysByFilter({ "#p": [BOB] })).toEqual(READ_BY_BOB);
  expect(await determineRelaysByFilter({ kinds: [1], authors: [] })).toEqual(DEFAULTS);
});
