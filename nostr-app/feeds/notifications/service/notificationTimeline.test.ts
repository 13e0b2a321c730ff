import type { NostrEvent } from "nostr-tools/core";
import { matchFilter } from "nostr-tools/filter";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createTestTimelines } from "../../../services/client/timelines/testTimelines.ts";
import type { TimelineHandlers } from "../../../services/client/timelines/timelineRequest.ts";
import { NOTIFICATION_FETCH_LIMIT } from "../../../services/constants/limits.ts";
import { createFakeEvent } from "../../../services/events/createFakeEvent.ts";
import type { RelayList } from "../../../services/events/relayList.ts";
import { createNotificationTimelineService } from "./notificationTimeline.ts";

const NOW = 1_000_000;
const [ANNA, BERT, FRIEND] = ["a".repeat(64), "b".repeat(64), "f".repeat(64)] as const;
const RELAYS = ["wss://one.example/", "wss://two.example/"] as const;

beforeEach(() => void vi.useFakeTimers({ now: NOW * 1000 }));
afterEach(() => void vi.useRealTimers());

const settle = (milliseconds = 0) => vi.advanceTimersByTimeAsync(milliseconds);
const create = (created_at: number, pubkey = FRIEND) =>
  createFakeEvent({ created_at, pubkey, id: String(created_at) });
const createAll = (...times: number[]) => times.map((time) => create(time));
const getTimes = (events: NostrEvent[]) => events.map(({ created_at }) => created_at);

interface Asked extends TimelineHandlers {
  urls: string[];
  account: string | undefined;
  isClosed: boolean;
}

function setUp(stored: NostrEvent[] = []) {
  const asked: Asked[] = [];
  const pages: ((page: NostrEvent[]) => void)[] = [];
  const account: Pick<RelayList, "read"> = { read: [...RELAYS] };
  const service = createNotificationTimelineService({
    client: {
      getEventsFromIndexed: async () => stored,
      fetchRelayList: async () => ({ ...account, write: [], originalRelays: [] }),
      subscribeTimeline: async ([request], handlers) => {
        const { urls = [], filter } = request ?? {};
        const subscription = { ...handlers, urls, account: filter?.["#p"]?.[0], isClosed: false };
        asked.push(subscription);
        const closer = () => {
          subscription.isClosed = true;
        };
        return { timelineKey: "key", closer };
      },
      loadMoreTimeline: () => new Promise((resolve) => pages.push(resolve)),
    },
    onReceived: () => {},
  });
  const last = () => asked.at(-1) ?? expect.fail("nobody was asked");
  /** All relays that were asked last have this. */
  const answer = (...events: NostrEvent[]) => {
    for (const url of last().urls) last().onAnswer?.(url);
    last().onEvents(events, true);
  };
  return { service, account, asked, pages, last, answer, times: () => getTimes(service.getEvents()) };
}

test.each([
  ["nothing", [], [9, 7]],
  ["older events without a gap", [7, 6, 3], [9, 7, 6, 3]],
  ["older events below a possible gap, while nobody reads them", [5, 3], [9, 7]],
  ["one that the relays have lost", [8, 5], [9, 8, 7, 5]],
])("what relays send joins what was stored: %s", async (_, stored, joined) => {
  const { service, pages, answer, times } = setUp(createAll(...stored));
  void service.start(ANNA);
  await settle();
  answer(...createAll(9, 7));
  expect(times()).toEqual(joined);
  expect(pages).toEqual([]);
});

test("whoever reads stored events keeps them when all that relays send is newer, and what may be missing between comes", async () => {
  const { service, pages, answer, times } = setUp(createAll(4, 3));
  service.onLoadingChanged(() => {});
  void service.start(ANNA);
  await settle();
  answer(...createAll(9, 7));
  expect(times()).toEqual([9, 7, 4, 3]);
  pages[0]?.(createAll(5, 4, 3));
  await settle();
  expect(times()).toEqual([9, 7, 5, 4, 3]);
  expect(pages).toHaveLength(1);
});

test("stored events show first; the account's own ones and those of next year never do", async () => {
  const { service, last, answer, times } = setUp([create(6), create(5, ANNA)]);
  void service.start(ANNA);
  await settle();
  expect(times()).toEqual([6]);
  expect(service.getInitialLoading()).toBe(true);
  answer(create(NOW + 31_536_000), create(8), create(7, ANNA), create(6));
  last().onNew?.(create(9, ANNA));
  last().onNew?.(create(10));
  last().onNew?.(create(10));
  expect(times()).toEqual([10, 8, 6]);
  expect(service.getInitialLoading()).toBe(false);
});

test("on a new device the first relay's events show before the last one has answered", async () => {
  const { service, last, answer, times } = setUp();
  void service.start(ANNA);
  await settle();
  last().onEvents([create(8), create(7, ANNA)], false);
  expect(times()).toEqual([8]);
  expect(service.getInitialLoading()).toBe(true);
  answer(create(9), create(8));
  expect(times()).toEqual([9, 8]);
});

test("who switches to another account and back meets nothing that was asked for before", async () => {
  const { service, asked, pages, answer, times } = setUp();
  void service.start(ANNA);
  await settle();
  answer(create(50));
  const page = service.loadMore();
  const [first] = asked;
  void service.start(BERT);
  void service.start(ANNA);
  await settle();
  expect(asked.map(({ account, isClosed }) => [account, isClosed])).toEqual([
    [ANNA, true],
    [ANNA, false],
  ]);
  first?.onNew?.(create(60));
  pages[0]?.(createAll(40));
  expect(await page).toBe(false);
  expect(times()).toEqual([]);
  answer(create(70));
  expect(times()).toEqual([70]);
});

test("pages join the list in order, each event once", async () => {
  const { service, pages, answer, times } = setUp(createAll(49, 20));
  void service.start(ANNA);
  await settle();
  answer(create(50), create(49));
  const page = service.loadMore();
  pages[0]?.(createAll(48, 30, 20));
  expect(await page).toBe(true);
  expect(times()).toEqual([50, 49, 48, 30, 20]);
  expect(service.getUntil()).toBe(19);

  const end = service.loadMore();
  pages[1]?.([]);
  expect(await end).toBe(false);
  expect(await service.loadMore()).toBe(false);
  expect(pages).toHaveLength(2);
});

test("after the device has slept, what is missing joins the events that are there, and none of these goes", async () => {
  const { service, pages, last, answer, times } = setUp();
  void service.start(ANNA);
  await settle();
  answer(create(50), create(40));
  const page = service.loadMore();
  for (const event of createAll(90, 80)) last().onNew?.(event);
  last().onGap?.(80);
  last().onGap?.(85);
  pages[0]?.(createAll(30));
  expect(await page).toBe(true);
  expect(times()).toEqual([90, 80, 50, 40]);
  pages[1]?.([]);
  await settle();
  pages[2]?.(createAll(80, 70, 60));
  await settle();
  pages[3]?.(createAll(50, 45, 40));
  await settle();
  expect(times()).toEqual([90, 80, 70, 60, 50, 45, 40]);
  expect(service.getUntil()).toBe(39);
  expect(pages).toHaveLength(4);
});

test("one event from years ago doesn't have all since then loaded", async () => {
  const { service, pages, last, answer, times } = setUp();
  void service.start(ANNA);
  await settle();
  answer(create(900), create(5));
  last().onGap?.(900);
  for (let index = 0; index < 50; index++) {
    pages[index]?.([create(899 - index)]);
    await settle();
  }
  expect(pages).toHaveLength(10);
  expect(times()).toEqual(Array.from({ length: 11 }, (_, index) => 900 - index));
  expect(service.hasMore()).toBe(true);
});

test("a relay that was silent, and one that was lost, are asked again alone", async () => {
  const { service, asked, last, answer, times } = setUp();
  void service.start(ANNA);
  await settle();
  const [one, two] = RELAYS;
  last().onAnswer?.(one);
  last().onEvents([create(50)], true);
  await settle(30_000);
  expect(asked.map(({ urls }) => urls)).toEqual([[...RELAYS], [two]]);
  answer(create(55), create(45));
  expect(times()).toEqual([55, 50, 45]);
  expect(service.getUntil()).toBe(49);

  asked[0]?.onClose?.(one, "relay connection lost");
  await settle(30_000);
  expect(last().urls).toEqual([one]);
  answer(create(60), create(50));
  expect(times()).toEqual([60, 55, 50, 45]);
});

test("a busy relay that returns leaves no gap, though its answer ends in something of the account's own", async () => {
  const { service, asked, pages, answer, times } = setUp();
  const newest = Array.from({ length: NOTIFICATION_FETCH_LIMIT }, (_, index) =>
    create(500 - index, index === NOTIFICATION_FETCH_LIMIT - 1 ? ANNA : FRIEND),
  );
  void service.start(ANNA);
  await settle();
  answer(...newest);
  const page = service.loadMore();
  pages[0]?.(createAll(300));
  await page;
  asked[0]?.onClose?.(RELAYS[0], "relay connection lost");
  await settle(30_000);
  answer(...newest);
  await settle();
  expect(times().at(-1)).toBe(300);
  expect(pages).toHaveLength(1);
});

test("who reads elsewhere from now on hears of what is sent there, and keeps what is known", async () => {
  const { service, account, asked, answer, times } = setUp();
  void service.start(ANNA);
  await settle();
  answer(create(50));
  void service.start(ANNA);
  await settle();
  expect(asked).toHaveLength(1);
  account.read = [RELAYS[1], "wss://three.example/"];
  void service.start(ANNA);
  await settle();
  expect(asked.map(({ urls }) => urls)).toEqual([[...RELAYS], ["wss://three.example/"]]);
  answer(create(70), create(60));
  expect(times()).toEqual([70, 60, 50]);
  service.stop();
  expect(asked.map(({ isClosed }) => isClosed)).toEqual([true, true]);
});

test("where one account reads from now on is no place for the next one", async () => {
  const { service, account, asked } = setUp();
  void service.start(ANNA);
  void service.start(ANNA);
  void service.start(BERT);
  account.read = ["wss://three.example/"];
  await settle();
  expect(asked.map(({ account, urls }) => [account, urls])).toEqual([[BERT, [...RELAYS]]]);
});

test.each(["silent", "lost one after the other"])(
  "while all relays are %s there may be more",
  async (fate) => {
    const { service, last } = setUp();
    void service.start(ANNA);
    await settle();
    if (fate !== "silent") last().onClose?.(RELAYS[0], "relay connection unavailable");
    last().onEvents([], true);
    expect(service.hasMore()).toBe(true);
    expect(service.getInitialLoading()).toBe(false);
  },
);

test("relays that refuse have not said that there is nothing, and one that is only busy is asked again", async () => {
  const { service, asked, last } = setUp();
  await service.start(ANNA);
  const first = last();
  first.onClose?.(RELAYS[0], "restricted: for members only");
  first.onClose?.(RELAYS[1], "rate-limited: slow down");
  first.onEvents([], true);
  expect(service.hasMore()).toBe(true);
  await settle(30_000);
  expect(asked.slice(1).map(({ urls }) => urls)).toEqual([[RELAYS[1]]]);
});

/** What each relay holds is asked for as in earnest; `held` can grow, and `account` reads elsewhere, at any time. */
function setUpRelays(held: Map<string, NostrEvent[]>) {
  const { asked, timelines } = createTestTimelines();
  const account = { read: [...held.keys()] };
  const service = createNotificationTimelineService({
    client: {
      ...timelines,
      getEventsFromIndexed: async () => [],
      fetchRelayList: async () => ({ ...account, write: [], originalRelays: [] }),
    },
    onReceived: () => {},
  });
  let answeredCount = 0;
  /** All that were asked since the last time answer, up to the silent one. */
  function answerAll(silentUrl?: string): void {
    for (const question of asked.slice(answeredCount)) {
      const [filter = {}] = question.filters;
      for (const [url, events] of held) {
        if (!question.urls.includes(url) || url === silentUrl) continue;
        question.send(...events.filter((event) => matchFilter(filter, event)).slice(0, filter.limit));
        question.answer(url);
      }
      question.giveUp();
    }
    answeredCount = asked.length;
  }
  return { service, account, answerAll, times: () => getTimes(service.getEvents()) };
}
const createTold = (created_at: number) => ({ ...create(created_at), tags: [["p", ANNA]], kind: 1 });

test("who asks anew while a relay is silent still gets what only that one has", async () => {
  const held = new Map([
    [RELAYS[0], [createTold(9), createTold(7)]],
    [RELAYS[1], [createTold(8)]],
  ]);
  const { service, answerAll, times } = setUpRelays(held);
  void service.start(ANNA);
  await settle();
  answerAll(RELAYS[1]);
  expect(times()).toEqual([9, 7]);
  void service.restart();
  await settle();
  answerAll();
  await settle(30_000);
  answerAll();
  expect(times()).toEqual([9, 8, 7]);
});

test("where the account reads from now on, older pages are asked for, too", async () => {
  const count = NOTIFICATION_FETCH_LIMIT + 20;
  const moved = Array.from({ length: count }, (_, index) => createTold(5000 - index));
  const held = new Map<string, NostrEvent[]>([[RELAYS[0], [createTold(5001), createTold(10)]]]);
  const { service, account, answerAll, times } = setUpRelays(held);
  void service.start(ANNA);
  await settle();
  answerAll();
  held.set(RELAYS[1], moved);
  account.read = [RELAYS[1]];
  void service.start(ANNA);
  await settle();
  answerAll();
  // What is missing between the newest and what was there comes by itself.
  for (let round = 0; round < 4; round += 1) {
    await settle();
    answerAll();
  }
  await settle();
  expect(times()).toEqual([5001, ...getTimes(moved), 10]);
});
