import type { NostrEvent } from "nostr-tools/core";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { SubRequest } from "../../services/client/relayChoice.ts";
import type { TimelineHandlers, TimelineOptions } from "../../services/client/timelines/timelineRequest.ts";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { createFeedTimeline, type FeedRequest } from "./feedTimeline.ts";

const NOW = 1_000_000;
const DAY = 24 * 60 * 60;
const URL = "wss://one.example/";

beforeEach(() => void vi.useFakeTimers({ now: NOW * 1000 }));
afterEach(() => void vi.useRealTimers());

const settle = (milliseconds = 0) => vi.advanceTimersByTimeAsync(milliseconds);
const createNote = (created_at: number): NostrEvent =>
  createFakeEvent({ created_at, id: String(created_at) });
const createNotes = (...times: number[]) => times.map(createNote);
const getTimes = (events: NostrEvent[]) => events.map(({ created_at }) => created_at);

interface Asked extends TimelineHandlers, Pick<TimelineOptions, "startLogin"> {
  requests: SubRequest[];
  isClosed: boolean;
}

function setUp(request: Partial<FeedRequest> = {}, stored: Promise<NostrEvent[]> = Promise.resolve([])) {
  const asked: Asked[] = [];
  const pages: ((events: NostrEvent[]) => void)[] = [];
  const reader = { isAtTop: true, needsAll: false, lastSeen: 0, toasts: [] as string[], loginCount: 0 };
  const timeline = createFeedTimeline(
    {
      client: {
        subscribeTimeline: async (requests, handlers, options) => {
          const subscription = { ...handlers, startLogin: options?.startLogin, requests, isClosed: false };
          asked.push(subscription);
          const closer = () => {
            subscription.isClosed = true;
          };
          return { timelineKey: "key", closer };
        },
        loadMoreTimeline: () => new Promise((resolve) => pages.push(resolve)),
        getEventsFromIndexed: () => stored,
        determineRelaysByFilter: async () => [URL],
      },
      addRepliesToThread: () => {},
      untilNamesAsked: () => new Promise((resolve) => setTimeout(resolve, 300)),
    },
    { subRequests: [{ urls: [], filter: {} }], showKinds: [1], limit: 3, ...request },
    {
      startLogin: () => {
        reader.loginCount += 1;
      },
      chooseDirect: (arrivals) => (reader.isAtTop ? arrivals : []),
      isReadingBelow: (olderThan = Number.POSITIVE_INFINITY) =>
        reader.needsAll ? undefined : !reader.isAtTop && reader.lastSeen < olderThan,
      onRelayClose: (url) => void reader.toasts.push(url),
    },
  );
  const last = () => asked.at(-1) ?? expect.fail("nobody was asked");
  const lists = () => {
    const { events, newEvents } = timeline.get();
    return { events: getTimes(events), newEvents: getTimes(newEvents) };
  };
  return { timeline, asked, pages, reader, last, lists };
}

test("what came while the page was hidden waits above the list, each note once", async () => {
  const { timeline, reader, last, lists } = setUp();
  const leave = timeline.open();
  await settle();
  expect(last().requests).toEqual([{ urls: [URL], filter: { kinds: [1], limit: 3 } }]);
  last().onEvents(createNotes(30, 20), true);
  reader.isAtTop = false;
  leave();
  expect(last().isClosed).toBe(true);

  timeline.open();
  await settle();
  last().onEvents(createNotes(40, 30, 20), false);
  last().onEvents(createNotes(41, 40, 30), true);
  expect(lists()).toEqual({ events: [30, 20], newEvents: [41, 40] });
  timeline.showNewEvents();
  expect(lists()).toEqual({ events: [41, 40, 30, 20], newEvents: [] });
});

test("a list without notes knows whether all relays have said so", async () => {
  const urls = [URL, "wss://two.example/"];
  const { timeline, last } = setUp({ subRequests: [{ urls, filter: { search: "roofs" } }] });
  timeline.open();
  await settle();
  last().onAnswer?.(URL);
  last().onEvents([], true);
  expect(timeline.get().areAllHeard).toBe(false);
  last().onAnswer?.("wss://two.example/");
  expect(timeline.get().areAllHeard).toBe(true);
});

test.each([
  ["nothing", [], true],
  ["less than is stored", [600], true],
  ["more than is stored", [600, 550, 500], false],
])("after a lost connection, when %s came, the stored notes stay the list: %s %s", async (_, came, rests) => {
  const { timeline, last } = setUp({ storedFilter: {} }, Promise.resolve(createNotes(500, 400)));
  timeline.open();
  await settle();
  last().onEvents(createNotes(...came), true);
  last().onNew?.(createNote(700));
  expect(timeline.get().restsOnStored).toBe(rests);
});

test("a page left before all relays have answered begins anew on return", async () => {
  const { timeline, last, lists } = setUp();
  const leave = timeline.open();
  await settle();
  last().onEvents(createNotes(30), false);
  leave();
  timeline.open();
  await settle();
  last().onEvents(createNotes(30, 20, 10), true);
  expect(lists().events).toEqual([30, 20, 10]);
});

test("who comes and goes misses nothing of a slow relay, and what waits stays out of the list", async () => {
  const stored = createNotes(20);
  const { timeline, reader, last, lists } = setUp(
    { limit: 10, storedFilter: { limit: 10 } },
    Promise.resolve(stored),
  );
  const visit = async (isDone: boolean, ...times: number[]) => {
    const leave = timeline.open();
    await settle();
    last().onEvents(createNotes(...times), isDone);
    leave();
  };
  await visit(true, 30, 20);
  reader.isAtTop = false;
  await visit(false, 50, 30, 20);
  stored.unshift(createNote(50));
  await visit(true, 50, 40, 30, 20, 10);
  expect(lists()).toEqual({ events: [30, 20], newEvents: [50, 40] });
  expect(getTimes(timeline.get().storedEvents)).toEqual([20]);
});

test("notes that are known already stand there at once, stay when the database has none, and get their names before others come", async () => {
  const tooEarly = createNote(NOW + 3 * DAY);
  const { timeline, asked, last } = setUp({
    firstNotes: [tooEarly, ...createNotes(30, 20)],
    storedFilter: {},
  });
  expect(getTimes(timeline.get().storedEvents)).toEqual([30, 20]);
  timeline.open();
  await settle();
  expect(getTimes(timeline.get().storedEvents)).toEqual([30, 20]);
  expect(asked).toEqual([]);
  await settle(300);
  last().onEvents(createNotes(40), true);
  expect(getTimes(timeline.get().events)).toEqual([40]);
});

test("after a long absence the older notes go, so that paging fills the gap", async () => {
  const { timeline, pages, reader, last, lists } = setUp();
  const leave = timeline.open();
  await settle();
  last().onEvents(createNotes(30, 20, 10), true);
  leave();
  reader.isAtTop = false;
  timeline.open();
  await settle();
  last().onEvents(createNotes(90, 80, 70), true);
  expect(lists()).toEqual({ events: [30, 20, 10], newEvents: [90, 80, 70] });

  // A page asked for below the old list must not land below the new one.
  const latePage = timeline.loadMore();
  timeline.showNewEvents();
  pages[0]?.(createNotes(5));
  expect(await latePage).toBe(true);
  expect(lists().events).toEqual([90, 80, 70]);
  expect(timeline.get().gapCount).toBe(1);

  const page = timeline.loadMore();
  pages[1]?.(createNotes(60, 50, 30));
  expect(await page).toBe(true);
  expect(lists().events).toEqual([90, 80, 70, 60, 50, 30]);
});

test("after the device has slept the older notes go too, but not while somebody reads them", async () => {
  const { timeline, reader, last, lists } = setUp();
  timeline.open();
  await settle();
  last().onEvents(createNotes(30, 20, 10), true);
  reader.isAtTop = false;
  for (const note of createNotes(90, 80, 70)) last().onNew?.(note);
  last().onGap?.(70);
  expect(lists()).toEqual({ events: [30, 20, 10], newEvents: [90, 80, 70] });
  timeline.showNewEvents();
  expect(lists()).toEqual({ events: [90, 80, 70], newEvents: [] });

  last().onGap?.(80);
  expect(lists().events).toEqual([90, 80, 70]);
  reader.isAtTop = true;
  last().onNew?.(createNote(95));
  expect(lists().events).toEqual([95, 90, 80]);
  expect(timeline.get().gapCount).toBe(2);
});

test("who goes down while a relay is still silent finds no gap further below", async () => {
  const { timeline, reader, last, lists } = setUp();
  timeline.open();
  await settle();
  last().onEvents(createNotes(40, 30, 20, 10), false);
  last().onGap?.(30);
  Object.assign(reader, { isAtTop: false, lastSeen: 20 });
  last().onEvents(createNotes(40, 30, 20, 10), true);
  expect(lists().events).toEqual([40, 30, 20, 10]);
  reader.lastSeen = 30;
  last().onGap?.(30);
  expect(lists().events).toEqual([40, 30]);
  expect(timeline.get().gapCount).toBe(1);
});

test("who goes down in haste while a relay is still silent waits above a gap, and goes on once all have answered", async () => {
  const { timeline, reader, last, lists } = setUp();
  timeline.open();
  await settle();
  last().onEvents(createNotes(40, 30, 20, 10), false);
  last().onGap?.(30);
  expect(lists().events).toEqual([40, 30]);
  Object.assign(reader, { isAtTop: false, lastSeen: 30 });
  last().onEvents(createNotes(40, 35, 30, 20, 10), false);
  expect(lists().events).toEqual([40, 35, 30]);
  last().onEvents(createNotes(40, 35, 30, 20, 10), true);
  expect(lists().events).toEqual([40, 35, 30]);
  expect(timeline.get().gapCount).toBe(1);
});

test("whoever has gone down past a gap finds none after coming back to the top, where new notes wait", async () => {
  const { timeline, reader, last, lists } = setUp();
  timeline.open();
  await settle();
  Object.assign(reader, { isAtTop: false, lastSeen: 10 });
  last().onEvents(createNotes(40, 30, 20, 10), true);
  last().onGap?.(30);
  last().onNew?.(createNote(50));
  timeline.closeGap();
  expect(lists()).toEqual({ events: [40, 30, 20, 10], newEvents: [50] });
  reader.isAtTop = true;
  timeline.closeGap();
  expect(lists()).toEqual({ events: [40, 30], newEvents: [50] });
});

test("whoever reads below a gap has it filled, page by page", async () => {
  const { timeline, pages, reader, last, lists } = setUp();
  timeline.open();
  await settle();
  last().onEvents(createNotes(80, 70, 20, 10), false);
  Object.assign(reader, { isAtTop: false, lastSeen: 10 });
  last().onGap?.(70);
  last().onEvents(createNotes(80, 70, 20, 10), true);
  pages[0]?.(createNotes(60, 50, 40));
  await settle();
  expect(lists().events).toEqual([80, 70, 60, 50, 40, 20, 10]);
  pages[1]?.(createNotes(30, 20, 10));
  await settle();
  expect(pages).toHaveLength(2);
  reader.isAtTop = true;
  timeline.closeGap();
  expect(lists().events).toEqual([80, 70, 60, 50, 40, 30, 20, 10]);
});

test("whoever reads stored notes by the time that newer ones come keeps the place, and finds no gap above it", async () => {
  const stored = createNotes(40, 30, 10);
  const { timeline, pages, reader, last, lists } = setUp({ storedFilter: {} }, Promise.resolve(stored));
  timeline.open();
  await settle();
  Object.assign(reader, { isAtTop: false, lastSeen: 10 });
  last().onEvents(createNotes(90, 80, 70), true);
  expect(lists()).toEqual({ events: [40, 30, 10], newEvents: [90, 80, 70] });

  timeline.showNewEvents();
  expect(lists()).toEqual({ events: [90, 80, 70], newEvents: [] });
  const page = timeline.loadMore();
  pages[0]?.(createNotes(60, 40, 30));
  expect(await page).toBe(true);
  expect(lists().events).toEqual([90, 80, 70, 60, 40, 30]);
});

test("whoever is at the top keeps what is there when a note comes above those that wait", async () => {
  const { timeline, reader, last, lists } = setUp();
  timeline.open();
  await settle();
  last().onEvents(createNotes(20, 10), true);
  reader.isAtTop = false;
  last().onNew?.(createNote(50));
  last().onGap?.(50);
  reader.isAtTop = true;
  last().onNew?.(createNote(60));
  expect(lists()).toEqual({ events: [60, 20, 10], newEvents: [50] });
  timeline.showNewEvents();
  expect(lists()).toEqual({ events: [60, 50], newEvents: [] });
});

test("nor does who begins to read while a dead relay is waited for, though more is stored than was sent", async () => {
  const stored = createNotes(9, 8, 7, 6, 5);
  const { timeline, reader, last, lists } = setUp({ storedFilter: {} }, Promise.resolve(stored));
  timeline.open();
  await settle();
  last().onEvents(createNotes(40, 30, 20), false);
  last().onGap?.(30);
  Object.assign(reader, { isAtTop: false, lastSeen: 30 });
  last().onEvents(createNotes(40, 30, 20), true);
  expect(lists().events).toEqual([40, 30]);
  expect(timeline.get().restsOnStored).toBe(false);
});

test.each([
  ["at the top", true],
  ["further down", false],
])(
  "a busy relay's feed that stays open for a night doesn't grow without end for a reader %s",
  async (_case, isAtTop) => {
    const { timeline, reader, last } = setUp();
    timeline.open();
    await settle();
    last().onEvents(createNotes(30, 20, 10), true);
    reader.isAtTop = isAtTop;
    for (let time = 100; time < 4000; time += 1) last().onNew?.(createNote(time));
    const { events, newEvents } = timeline.get();
    expect(events.length + newEvents.length).toBeLessThanOrEqual(3003);
    timeline.showNewEvents();
    // Nothing is missing in between: the pages go on where the list ends.
    const times = getTimes(timeline.get().events);
    expect(times).toEqual(times.map((_, index) => 3999 - index));
    expect(timeline.get()).toMatchObject({ reachedEnd: false, gapCount: 1 });
  },
);

test("a list that counts its notes keeps them all", async () => {
  const { timeline, reader, last } = setUp();
  timeline.open();
  await settle();
  reader.needsAll = true;
  const times = Array.from({ length: 3100 }, (_, index) => 4000 - index);
  last().onEvents(createNotes(...times), true);
  last().onNew?.(createNote(4000));
  expect(timeline.get()).toMatchObject({ events: { length: 3100 }, gapCount: 0 });
});

test("a relay that answers late neither stretches the list beyond what the others told, nor ends it", async () => {
  const late = "wss://two.example/";
  const { timeline, pages, last, lists } = setUp({ subRequests: [{ urls: [URL, late], filter: {} }] });
  timeline.open();
  await settle();
  last().onAnswer?.(URL);
  last().onEvents(createNotes(50, 30), true);
  const end = timeline.loadMore();
  pages[0]?.([]);
  expect(await end).toBe(false);

  for (const note of createNotes(40, 5)) last().onNew?.(note);
  expect(lists().events).toEqual([50, 40, 30]);
  expect(timeline.get()).toMatchObject({ reachedEnd: false, gapCount: 1 });
  await settle(30_000);
  last().onEvents(createNotes(48, 46, 44), true);
  expect(lists().events).toEqual([50, 48, 46, 44]);
});

test("a note from the far future is left out, and one of tomorrow hides nothing that follows", async () => {
  const { timeline, last, lists } = setUp();
  const leave = timeline.open();
  await settle();
  last().onEvents(createNotes(NOW + 300 * DAY, NOW + DAY, 20), true);
  leave();
  timeline.open();
  await settle();
  last().onEvents(createNotes(NOW + DAY, 40, 20), true);
  last().onNew?.(createNote(NOW + 3 * DAY));
  expect(lists().events).toEqual([NOW + DAY, 40, 20]);
});

test("a lost relay is asked again alone, and brings what the others did not have", async () => {
  const other = "wss://two.example/";
  const { timeline, asked, reader, last, lists } = setUp({
    subRequests: [{ urls: [URL, other], filter: {} }],
    limit: 10,
  });
  const leave = timeline.open();
  await settle();
  const [first = expect.fail("nobody was asked")] = asked;
  first.onEvents(createNotes(30, 10), true);
  first.onClose?.(other, "relay connection closed");
  first.onClose?.(URL, "auth-required: log in");
  await settle(29_999);
  expect(asked).toHaveLength(1);
  await settle(1);
  expect(last().requests).toEqual([{ urls: [other], filter: { kinds: [1], limit: 10 } }]);
  last().onEvents(createNotes(40, 20, 5), true);
  expect(lists().events).toEqual([40, 30, 20, 10]);

  last().onClose?.(other, "relay connection failed");
  await settle(59_999);
  expect(asked).toHaveLength(2);
  await settle(1);
  expect(asked).toHaveLength(3);
  expect(reader.toasts).toEqual([other, URL]);
  leave();
  expect(asked.map(({ isClosed }) => isClosed)).toEqual([true, true, true]);
});

test("a relay that is silent for too long is asked again alone", async () => {
  const silent = "wss://two.example/";
  const { timeline, last, lists } = setUp({ subRequests: [{ urls: [URL, silent], filter: {} }], limit: 10 });
  timeline.open();
  await settle();
  last().onAnswer?.(URL);
  last().onEvents(createNotes(30, 10), true);
  await settle(30_000);
  expect(last().requests.map(({ urls }) => urls)).toEqual([[silent]]);
  last().onEvents(createNotes(20), true);
  expect(lists().events).toEqual([30, 20, 10]);
});

test("a relay that wants a login has the reader asked for it once, however often it is asked again", async () => {
  const { timeline, asked, reader, last } = setUp();
  timeline.open();
  for (const count of [1, 2]) {
    await settle(30_000);
    expect(asked).toHaveLength(count);
    last().startLogin?.();
    last().onEvents([], true);
  }
  expect(reader.loginCount).toBe(1);
});

test("nothing is asked for when no kinds are wanted, and a failed read of the database ends nothing", async () => {
  const empty = setUp({ showKinds: [] });
  empty.timeline.open();
  await settle();
  expect(empty.asked).toHaveLength(0);
  expect(empty.timeline.get()).toMatchObject({ loading: false, reachedEnd: true });

  const failing = setUp({ storedFilter: { limit: 3 } }, Promise.reject(new Error("closed")));
  failing.timeline.open();
  await settle();
  failing.last().onEvents([], true);
  expect(failing.timeline.get()).toMatchObject({ loading: false, storedEvents: [] });
  const page = failing.timeline.loadMore();
  failing.pages[0]?.([]);
  expect(await page).toBe(false);
  expect(failing.timeline.get().reachedEnd).toBe(true);
});

test("a list that relays order keeps their order and has no pages", async () => {
  const { timeline, last, lists } = setUp({ areAlgoRelays: true });
  timeline.open();
  await settle();
  last().onEvents(createNotes(10, 30, 20), true);
  last().onNew?.(createNote(15));
  expect(lists().events).toEqual([15, 10, 30, 20]);
  expect(await timeline.loadMore()).toBe(false);
});
