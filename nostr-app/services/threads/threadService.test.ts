import type { NostrEvent } from "nostr-tools/core";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { SubRequest } from "../client/relayChoice.ts";
import type { TimelineHandlers } from "../client/timelines/timelineRequest.ts";
import { createFakeEvent } from "../events/createFakeEvent.ts";
import { createPayer } from "../events/testZapRequest.ts";
import { localStorageService } from "../settings/localStorageService.ts";
import { createThreadService } from "./threadService.ts";

const ALICE = "a".repeat(64);
const BOB = "b".repeat(64);
const NOW = 1_000_000;

beforeEach(() => {
  vi.useFakeTimers({ now: NOW * 1000 });
  vi.spyOn(localStorageService, "getDefaultRelayUrls").mockReturnValue(["wss://default/"]);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const settle = () => vi.advanceTimersByTimeAsync(0);

const root = createFakeEvent({ pubkey: ALICE, created_at: 100 });
const reply = (parent: NostrEvent, event: Partial<NostrEvent> = {}) =>
  createFakeEvent({
    pubkey: BOB,
    created_at: parent.created_at + 10,
    tags: [
      ["e", root.id, "", "root", ALICE],
      ["e", parent.id, "", "reply", parent.pubkey],
    ],
    ...event,
  });

function setUp({ events = [], isZapValid = true }: { events?: NostrEvent[]; isZapValid?: boolean } = {}) {
  const timelines: { requests: SubRequest[]; handlers: TimelineHandlers; isClosed: boolean }[] = [];
  const pages: (NostrEvent[] | Error)[] = [];
  const client = {
    fetchEvent: vi.fn(async () => events[0]),
    getEventHint: () => "wss://hint/",
    getEventHints: () => [],
    fetchRelayList: async () => ({ write: [], read: ["wss://alice/"], originalRelays: [] }),
    getSeenEventRelayUrls: () => ["wss://seen/"],
    trackEventExternalSeenOn: () => {},
    getEventsFromIndexed: async () => [],
    addEventToCache: () => {},
    subscribeTimeline: async (requests: SubRequest[], handlers: TimelineHandlers) => {
      const timeline = { requests, handlers, isClosed: false };
      timelines.push(timeline);
      const closer = () => {
        timeline.isClosed = true;
      };
      return { timelineKey: "key", closer };
    },
    loadMoreTimeline: async () => {
      const page = pages.shift() ?? [];
      if (page instanceof Error) throw page;
      return page;
    },
  };
  const database = { getEventsByIds: async () => [], putEvents: vi.fn(async () => {}) };
  const service = createThreadService({ client, database, validateZapReceipt: async () => isZapValid });
  const last = () => timelines.at(-1) ?? expect.fail("no timeline was opened");
  return { ...service, client, database, timelines, pages, last };
}

test("replies stand under what they answer, and those who watch hear of it", async () => {
  const { addRepliesToThread, ...tree } = setUp();
  const [first, second, third] = [reply(root), reply(root), reply(root)];
  const nested = reply(first);
  const deep = reply(nested);
  const watchRoot = vi.fn();
  const watchAll = vi.fn();
  tree.listenThread(root.id, watchRoot);
  const unwatch = tree.listenAllDescendantThreads(root.id, watchAll);
  const elsewhere = reply(createFakeEvent({}));
  const wantsTheTop = reply(root, { created_at: NOW + 31_536_000 });
  addRepliesToThread([root, first, second, elsewhere, wantsTheTop]);
  const otherParent = elsewhere.tags[1]?.[1] ?? "";
  const other = tree.getAllDescendantThreads(otherParent);
  addRepliesToThread([deep, nested]);

  expect(tree.getThread(root.id)).toEqual([first.id, second.id]);
  expect(tree.getAllDescendantThreads(root.id)).toEqual(
    new Map([
      [root.id, [first.id, second.id]],
      [first.id, [nested.id]],
      [nested.id, [deep.id]],
    ]),
  );
  expect(tree.getAncestorChain(deep.id, root.id)).toEqual([first.id, nested.id]);
  expect([watchRoot, watchAll].map((watch) => watch.mock.calls.length)).toEqual([1, 2]);

  const [thread, all] = [tree.getThread(root.id), tree.getAllDescendantThreads(root.id)];
  expect(tree.getThread(root.id)).toBe(thread);
  expect(tree.getAllDescendantThreads(root.id)).toBe(all);
  expect(tree.getAllDescendantThreads(otherParent)).toBe(other);
  unwatch();
  addRepliesToThread([first, third]);
  expect(tree.getThread(root.id)).toEqual([first.id, second.id, third.id]);
  addRepliesToThread([first]);
  expect(tree.getThread(root.id)).not.toBe(thread);
  expect([watchRoot, watchAll].map((watch) => watch.mock.calls.length)).toEqual([3, 2]);
});

test("who watches what stands above a reply hears of each note that comes in between", () => {
  const { addRepliesToThread, listenAncestorChain } = setUp();
  const first = reply(root);
  const nested = reply(first);
  const deep = reply(nested);
  const watch = vi.fn();
  listenAncestorChain(deep.id, watch);
  for (const event of [deep, nested, reply(root), first]) addRepliesToThread([event]);
  expect(watch).toHaveBeenCalledTimes(3);
});

test("two screens share one thread, which closes a while after the last has left", async () => {
  const { subscribe, unsubscribe, timelines, last } = setUp();
  const first = reply(root);
  const opening = subscribe(root);
  await subscribe(first);
  await settle();
  expect(timelines).toHaveLength(1);
  expect(last().requests).toEqual([
    {
      urls: ["wss://alice/", "wss://default/", "wss://seen/"],
      filter: { "#e": [root.id], kinds: [1], limit: 100 },
    },
  ]);
  last().handlers.onEvents([], true);
  await opening;
  for (const stuff of [root, first]) unsubscribe(stuff);
  await vi.advanceTimersByTimeAsync(1900);
  await subscribe(root);
  await vi.advanceTimersByTimeAsync(5000);
  expect(last().isClosed).toBe(false);
  unsubscribe(root);
  await vi.advanceTimersByTimeAsync(2000);
  expect(last().isClosed).toBe(true);
});

test.each([
  ["was away for a while", "relay connection unavailable after 3 attempts: refused"],
  ["is late", undefined],
])("a relay that %s is listened to again", async (_case, reason) => {
  const { subscribe, unsubscribe, timelines, last, getThread } = setUp();
  const opening = subscribe(root);
  await settle();
  const { onEvents, onAnswer, onClose } = last().handlers;
  for (const url of ["wss://default/", "wss://seen/"]) onAnswer?.(url);
  onEvents([], true);
  await opening;
  if (reason) onClose?.("wss://alice/", reason);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(last().requests).toMatchObject([{ urls: ["wss://alice/"] }]);
  const missed = reply(root);
  last().handlers.onEvents([missed], true);
  expect(getThread(root.id)).toEqual([missed.id]);
  unsubscribe(root);
  await vi.advanceTimersByTimeAsync(2000);
  expect(timelines.map(({ isClosed }) => isClosed)).toEqual([true, true]);
});

test("older replies are loaded until the note itself was written, and a lost network ends nothing", async () => {
  const { subscribe, loadMore, pages, last } = setUp();
  expect(await loadMore(root)).toBe(false);
  const opening = subscribe(root);
  await settle();
  last().handlers.onEvents([reply(root, { created_at: 500 })], true);
  await opening;
  pages.push(
    new Error("No relay answered"),
    [reply(root, { created_at: 300 })],
    [reply(root, { created_at: 100 })],
  );
  await expect(loadMore(root)).rejects.toThrow("No relay answered");
  expect([await loadMore(root), await loadMore(root), await loadMore(root)]).toEqual([true, false, false]);
});

test("what a late relay has told of is still asked for when a page of older replies was on its way", async () => {
  const { subscribe, loadMore, client, last } = setUp();
  const opening = subscribe(root);
  await settle();
  last().handlers.onEvents([reply(root, { created_at: 900 })], true);
  await opening;
  const loadPage = vi.spyOn(client, "loadMoreTimeline").mockImplementationOnce(async () => {
    last().handlers.onGap?.(800);
    return [reply(root, { created_at: 300 })];
  });
  await loadMore(root);
  await loadMore(root);
  expect(loadPage).toHaveBeenLastCalledWith("key", 799, 100);
});

test("a thread opened from an answer has all kinds of replies, and goes on for others once that one's are there", async () => {
  const { subscribe, loadMore, hasMore, pages, last } = setUp();
  const answer = reply(root, { created_at: 400 });
  const opening = subscribe(answer);
  await settle();
  expect(last().requests.map(({ filter }) => filter.kinds)).toEqual([
    [1, 1111, 1244],
    [1111, 1244],
  ]);
  last().handlers.onEvents([reply(root, { created_at: 500 })], true);
  await opening;
  await subscribe(root);
  pages.push([reply(root, { created_at: 300 })], [reply(root, { created_at: 200 })], []);
  expect([await loadMore(answer), await loadMore(root), await loadMore(root)]).toEqual([false, true, false]);
  last().handlers.onGap?.(450);
  expect([await hasMore(answer), await hasMore(root)]).toEqual([true, true]);
});

test("a comment on a web page belongs to its address", async () => {
  const { subscribe, addRepliesToThread, getThread, last } = setUp();
  const address = "https://page.example/";
  const tags = [
    ["I", address],
    ["K", "web"],
    ["i", address],
    ["k", "web"],
  ];
  const comment = createFakeEvent({ kind: 1111, tags });
  subscribe(comment);
  await settle();
  expect(last().requests.map(({ filter }) => filter)).toEqual([
    { "#i": [address], kinds: [1111, 1244], limit: 100 },
    { "#I": [address], kinds: [1111, 1244], limit: 100 },
  ]);
  addRepliesToThread([comment]);
  expect(getThread(address)).toEqual([comment.id]);
});

const payer = createPayer();
const receipt = createFakeEvent({ kind: 9735, tags: [payer.describeZap()] });
const zapComment = createFakeEvent({
  kind: 1111,
  tags: [
    ["E", receipt.id, "", ALICE],
    ["K", "9735"],
    ["P", payer.pubkey],
    ["e", receipt.id],
    ["k", "9735"],
  ],
});

test.each([
  ["a true one", { events: [receipt] }, { type: "E", id: receipt.id, logicalPubkey: payer.pubkey }],
  ["a false one", { events: [receipt], isZapValid: false }, undefined],
  ["another event", { events: [root] }, undefined],
])("a comment on a zap receipt belongs to %s", async (_case, options, info) => {
  expect(await setUp(options).parseRootInfo(zapComment)).toEqual(info);
});

test("the replies don't wait long for a root that no relay may have", async () => {
  const { subscribe, client, timelines } = setUp();
  client.fetchEvent.mockReturnValue(new Promise(() => {}));
  const orphan = createFakeEvent({ tags: [["e", root.id, "", "root"]] });
  subscribe(orphan);
  await vi.advanceTimersByTimeAsync(3000);
  expect(timelines[0]?.requests[0]?.filter).toMatchObject({ "#e": [orphan.id] });
});

test("a root that can't be found is looked for again once nobody shows the thread", async () => {
  const { parseRootInfo, subscribe, unsubscribe, client, last } = setUp();
  const orphan = createFakeEvent({ tags: [["e", root.id, "", "root"]] });
  subscribe(orphan);
  await settle();
  last().handlers.onEvents([], true);
  expect(await parseRootInfo(orphan)).toMatchObject({ id: orphan.id });
  client.fetchEvent.mockResolvedValue(root);
  expect(await parseRootInfo(orphan)).toMatchObject({ id: orphan.id });
  unsubscribe(orphan);
  await vi.advanceTimersByTimeAsync(2000);
  expect(last().isClosed).toBe(true);
  expect(await parseRootInfo(orphan)).toMatchObject({ id: root.id, logicalPubkey: ALICE });
});

test("a thread that could not be opened is opened by whoever asks next", async () => {
  const { subscribe, client, last } = setUp();
  const { subscribeTimeline } = client;
  client.subscribeTimeline = async () => {
    throw new Error("No relay answered");
  };
  await expect(subscribe(root)).rejects.toThrow("No relay answered");
  client.subscribeTimeline = subscribeTimeline;
  const opening = subscribe(root);
  await settle();
  last().handlers.onEvents([], true);
  await opening;
});
