import type { NostrEvent } from "nostr-tools/core";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { createFakeEvent } from "../../events/createFakeEvent.ts";
import { mergeTimelines } from "./mergeTimelines.ts";
import { createTestTimelines } from "./testTimelines.ts";
import { generateTimelineKey } from "./timelineStore.ts";

const NOW = 1_000_000;
const URL = "wss://one.example/";

beforeEach(() => void vi.useFakeTimers({ now: NOW * 1000 }));
afterEach(() => void vi.useRealTimers());

const settle = () => vi.advanceTimersByTimeAsync(0);
const createNote = (created_at: number): NostrEvent =>
  createFakeEvent({ created_at, id: String(created_at) });
const getTimes = (events: NostrEvent[]) => events.map(({ created_at }) => created_at);

function setUp() {
  const { asked, timelines } = createTestTimelines();
  const last = () => asked.at(-1) ?? expect.fail("nobody was asked");

  /** Each address, or each group of them, is asked by itself. */
  async function open(limit = 3, urls: (string | string[])[] = [URL], options = {}) {
    const reports: [times: number[], isDone: boolean][] = [];
    const fresh: number[] = [];
    const gaps: number[] = [];
    const requests = urls.map((url) => ({ urls: [url].flat(), filter: { kinds: [1], limit } }));
    const handlers = {
      onEvents: (events: NostrEvent[], isDone: boolean) => void reports.push([getTimes(events), isDone]),
      onNew: ({ created_at }: NostrEvent) => void fresh.push(created_at),
      onGap: (completeFrom: number) => void gaps.push(completeFrom),
    };
    const timeline = await timelines.subscribeTimeline(requests, handlers, options);
    await settle();
    return { ...timeline, reports, fresh, gaps };
  }

  return { ...timelines, asked, last, open };
}

test("a list that is opened again shows what it had, and asks only for what is newer", async () => {
  const { last, open } = setUp();
  const first = await open();
  last().send(...[10, 30, 20, 40].map(createNote));
  last().answer();
  expect(first.reports).toEqual([[[40, 30, 20], true]]);
  last().send(createNote(50));
  expect(first.fresh).toEqual([50]);
  first.closer();

  const second = await open();
  expect(second.reports).toEqual([[[50, 40, 30], false]]);
  expect(last().filters[0]?.since).toBe(51);
  last().send(createNote(60));
  last().answer();
  expect(second.reports.at(-1)).toEqual([[60, 50, 40], true]);
  second.closer();

  // A full page of newer events may have left out some before them.
  const third = await open();
  last().send(...[70, 80, 90].map(createNote));
  last().answer();
  expect(third.reports.at(-1)).toEqual([[90, 80, 70], true]);
  third.closer();
  expect((await open()).reports).toEqual([[[90, 80, 70], false]]);
});

test("of a relay whose answer broke off, on a slow line for instance, all is asked for again", async () => {
  const { last, open } = setUp();
  const first = await open();
  last().send(createNote(50));
  last().giveUp();
  first.closer();

  const { reports, closer } = await open();
  expect(reports).toEqual([[[50], false]]);
  expect(last().filters[0]).not.toHaveProperty("since");
  last().send(...[60, 50, 40].map(createNote));
  last().answer();
  expect(reports.at(-1)).toEqual([[60, 50, 40], true]);
  closer();
  await open();
  expect(last().filters[0]?.since).toBe(61);
});

test("an answer that broke off leaves no gap above what was known, however often one refreshes", async () => {
  const { last, open } = setUp();
  const first = await open(9);
  last().send(createNote(50));
  last().answer();
  first.closer();
  const second = await open(9);
  last().send(createNote(90));
  last().giveUp();
  last().send(createNote(95));
  expect(second.reports.at(-1)).toEqual([[90, 50], true]);
  second.closer();

  await open(9);
  expect(last().filters[0]?.since).toBe(51);
});

test("what came before an answer broke off stands in the list once, whichever relay sends it again", async () => {
  const { last, open } = setUp();
  const urls = [[URL, "wss://slow.example/"]];
  const first = await open(9, urls);
  last().send(createNote(50));
  last().giveUp();
  first.closer();
  const { reports } = await open(9, urls);
  last().send(createNote(60));
  last().answer();
  last().send(createNote(50), createNote(40));
  last().answer();
  expect(reports.at(-1)).toEqual([[60, 50, 40], true]);
});

test("several requests report once half of them are complete", async () => {
  const { asked, open } = setUp();
  const { reports, fresh } = await open(3, ["wss://a/", "wss://b/", "wss://c/", "wss://d/"]);
  for (const [index, subscription] of asked.entries()) {
    subscription.send(createNote(index + 1));
    subscription.answer();
  }
  expect(reports).toEqual([
    [[2, 1], false],
    [[3, 2, 1], false],
    [[4, 3, 2], true],
  ]);
  for (const subscription of asked) subscription.send(createNote(9));
  expect(fresh).toEqual([9]);
});

test("a note that comes while one relay is still silent stays in the list when that has answered", async () => {
  const { asked, open } = setUp();
  const { reports, fresh } = await open(3, [URL, "wss://slow.example/"]);
  asked[0]?.send(createNote(10));
  asked[0]?.answer();
  asked[0]?.send(createNote(20));
  expect(fresh).toEqual([20]);
  asked[1]?.answer();
  expect(reports.at(-1)).toEqual([[20, 10], true]);
});

test("without sorting, events stay in the order of the relay", async () => {
  const { last, open } = setUp();
  const { reports } = await open(3, [URL], { needSort: false });
  last().send(...[10, 30, 20].map(createNote));
  last().answer();
  expect(reports).toEqual([[[10, 30, 20], true]]);
});

test("a list that is opened again, for more or for as many, tells from where on older events of a relay are missing", async () => {
  const { asked, last, open, loadMoreTimeline } = setUp();
  const urls = ["wss://busy.example/", "wss://quiet.example/"];
  const first = await open(3, urls);
  asked[0]?.send(...[90, 80, 70].map(createNote));
  asked[0]?.answer();
  asked[1]?.send(createNote(10));
  asked[1]?.answer();
  expect(first.gaps).toEqual([]);
  first.closer();

  for (let count = 0; count < 2; count++) {
    const { reports, gaps, closer } = await open(8, urls);
    for (const subscription of asked.slice(-2)) subscription.answer();
    expect(reports.at(-1)).toEqual([[90, 80, 70, 10], true]);
    expect(gaps).toEqual([70]);
    closer();
  }

  // Once a page has brought all that there is, nothing is missing.
  const { timelineKey, closer } = await open(8, urls.slice(0, 1));
  last().answer();
  const page = loadMoreTimeline(timelineKey, 69, 8);
  await settle();
  last().send(createNote(60));
  last().answer();
  expect(getTimes(await page)).toEqual([60]);
  closer();
  const { gaps } = await open(8, urls);
  for (const subscription of asked.slice(-2)) subscription.answer();
  expect(gaps).toEqual([]);
});

test.each([
  [9, [90, 50, 20, 10], []],
  // As many as were wanted: below them something of that relay may still be missing.
  [2, [90, 50], [50]],
])(
  "who leaves a list while one relay is still on its way back finds its notes on return, of %i: %j",
  async (limit, expected, expectedGaps) => {
    const { last, open } = setUp();
    const urls = [[URL, "wss://slow.example/"]];
    const first = await open(9, urls);
    last().send(createNote(20), createNote(10));
    last().answer();
    last().answer();
    // After a pause one relay has told what is new, the other hasn't.
    last().send(createNote(90));
    last().completeUntil = 20;
    first.closer();

    const { reports, gaps, closer } = await open(limit, urls);
    expect(last().filters[0]?.since).toBe(21);
    last().send(createNote(90), createNote(50));
    last().answer();
    last().answer();
    expect(reports.at(-1)).toEqual([expected, true]);
    expect(gaps).toEqual(expectedGaps);
    closer();
    expect((await open(limit, urls)).reports).toEqual([[expected, false]]);
    expect(last().filters[0]?.since).toBe(91);
  },
);

describe("with a clock that is wrong", () => {
  test("a day ahead, a list opened offline fills up when its relays answer at last", async () => {
    const { last, open } = setUp();
    const { reports, fresh } = await open();
    last().giveUp();
    expect(reports).toEqual([[[], true]]);
    last().send(createNote(NOW - 86_400), createNote(NOW - 86_000));
    expect(fresh).toEqual([NOW - 86_400, NOW - 86_000]);
  });

  test("or an author's, an event from the future hides nothing", async () => {
    const { last, open } = setUp();
    const first = await open();
    last().send(createNote(NOW + 500), createNote(NOW - 10));
    last().answer();
    last().send(createNote(NOW - 5));
    expect(first.fresh).toEqual([NOW - 5]);
    first.closer();
    await open();
    expect(last().filters[0]?.since).toBe(NOW - 4);
  });
});

describe("older events", () => {
  test("come from memory first, then from the relays", async () => {
    const { last, open, loadMoreTimeline } = setUp();
    const { timelineKey } = await open(5);
    last().send(...[10, 20, 30, 40].map(createNote));
    last().answer();
    expect(getTimes(await loadMoreTimeline(timelineKey, 35, 2))).toEqual([30, 20]);

    const page = loadMoreTimeline(timelineKey, 15, 3);
    await settle();
    expect(last().filters[0]).toMatchObject({ until: 9, limit: 2 });
    last().send(createNote(5), createNote(7));
    last().answer();
    expect(getTimes(await page)).toEqual([10, 7, 5]);
    expect(getTimes(await loadMoreTimeline(timelineKey, 9, 2))).toEqual([7, 5]);
  });

  test("leave none out of many that were written in one second", async () => {
    const { last, open, loadMoreTimeline } = setUp();
    const burst = ["a", "b", "c", "d", "e"].map((id) => createFakeEvent({ created_at: 20, id }));
    const { timelineKey } = await open(3);
    last().send(createNote(30), ...burst.slice(1, 3));
    last().answer();
    const page = loadMoreTimeline(timelineKey, 19, 4);
    await settle();
    expect(last().filters[0]).toMatchObject({ until: 20, limit: 6 });
    last().send(...burst, createNote(10));
    last().answer();
    expect((await page).map(({ id }) => id)).toEqual(["a", "d", "e", "10"]);
    const again = await loadMoreTimeline(timelineKey, 30, 7);
    expect(again.map(({ id }) => id)).toEqual(["30", "a", "b", "c", "d", "e", "10"]);
  });

  test("of several requests leave out none that shares its second with the last of a page", async () => {
    const { asked, open, loadMoreTimeline } = setUp();
    const notes = ["7 a", "5 a", "5 b", "5 c", "5 d", "3 a", "2 a", "2 b", "2 c", "2 d"].map((id) =>
      createFakeEvent({ id, created_at: Number(id[0]) }),
    );
    let answeredCount = 0;
    /** Each relay has every other note. */
    function answerAll(): void {
      for (const [index, subscription] of asked.slice(answeredCount).entries()) {
        const { until = 9, limit } = subscription.filters[0] ?? {};
        const own = notes.filter((note, place) => place % 2 === index && note.created_at <= until);
        subscription.send(...own.slice(0, limit));
        subscription.answer();
      }
      answeredCount = asked.length;
    }
    const { reports, timelineKey } = await open(3, [URL, "wss://other.example/"]);
    answerAll();
    expect(reports.at(-1)?.[0]).toEqual([7, 5, 5, 5, 5]);
    const page = loadMoreTimeline(timelineKey, 4, 3);
    await settle();
    answerAll();
    expect(getTimes(await page)).toEqual([3, 2, 2, 2, 2]);
  });

  test("have those of a relay that was silent at first, also between the others' known ones", async () => {
    const { last, open, loadMoreTimeline } = setUp();
    const { timelineKey } = await open(3, [[URL, "wss://late.example/"]]);
    last().send(createNote(60), createNote(20));
    last().answer();
    last().giveUp();
    const page = loadMoreTimeline(timelineKey, 59, 2);
    await settle();
    last().send(...[20, 50, 40].map(createNote));
    last().answer();
    last().answer();
    expect(getTimes(await page)).toEqual([50, 40]);
  });

  test("far below the known ones leave no gap behind", async () => {
    const { last, open, loadMoreTimeline } = setUp();
    const { timelineKey } = await open();
    last().send(createNote(100));
    last().answer();
    const page = loadMoreTimeline(timelineKey, 50, 1);
    await settle();
    last().send(createNote(40));
    last().answer();
    expect(getTimes(await page)).toEqual([40]);
    loadMoreTimeline(timelineKey, 99, 1);
    await settle();
    expect(last().filters[0]).toMatchObject({ until: 99 });
  });

  test("end at a note from the year 1970, without asking anybody", async () => {
    const { last, open, loadMoreTimeline } = setUp();
    const { timelineKey } = await open();
    last().answer();
    expect(await loadMoreTimeline(timelineKey, -1, 1)).toEqual([]);
  });

  test("fail while no relay can be asked", async () => {
    const { last, open, loadMoreTimeline } = setUp();
    const { timelineKey } = await open();
    last().answer();
    const page = expect(loadMoreTimeline(timelineKey, 50, 1)).rejects.toThrow("No relay answered");
    await settle();
    last().giveUp();
    await page;
    expect(await loadMoreTimeline("unknown", 50, 1)).toEqual([]);
  });

  test("don't wait long for a relay that was silent before", async () => {
    const { asked, open, loadMoreTimeline } = setUp();
    const { timelineKey } = await open(3, [URL, "wss://silent.example/"]);
    asked[0]?.answer();
    asked[1]?.giveUp();
    const page = loadMoreTimeline(timelineKey, 50, 1);
    await settle();
    asked[2]?.send(createNote(40));
    asked[2]?.answer();
    await vi.advanceTimersByTimeAsync(1000);
    expect(getTimes(await page)).toEqual([40]);
  });

  test("neither end nor leave a gap while a relay that had some is away, unless it stays away", async () => {
    const { asked, open, loadMoreTimeline } = setUp();
    const { timelineKey } = await open(3, [URL, "wss://away.example/"]);
    asked[0]?.send(createNote(60));
    asked[1]?.send(createNote(60), createNote(45));
    for (const subscription of [...asked]) subscription.answer();
    async function loadWithoutOne(until: number) {
      const page = loadMoreTimeline(timelineKey, until, 3).then(getTimes, String);
      await settle();
      asked.at(-2)?.send(createNote(10));
      asked.at(-2)?.answer();
      asked.at(-1)?.giveUp();
      await vi.advanceTimersByTimeAsync(1000);
      return page;
    }
    // What the missing relay has told of before is safe to show; what lies below may be incomplete.
    expect(await loadWithoutOne(50)).toEqual([45]);
    expect(await loadWithoutOne(44)).toBe("NoAnswerError: No relay answered");
    expect(await loadWithoutOne(44)).toEqual([10]);
  });

  test("are there for every open list, however many have been closed since", async () => {
    const { last, open, loadMoreTimeline } = setUp();
    const { timelineKey } = await open();
    last().send(createNote(10));
    last().answer();
    for (let index = 0; index < 210; index += 1) (await open(3, [`wss://${index}.example/`])).closer();
    expect(getTimes(await loadMoreTimeline(timelineKey, 20, 1))).toEqual([10]);
  });
});

test("two requests for the same have the same key", () => {
  const key = generateTimelineKey({ urls: ["b", "a", "b"], filter: { kinds: [1, 6], authors: ["x", "y"] } });
  expect(key).toMatch(/^[0-9a-f]{64}$/);
  expect(
    generateTimelineKey({ urls: ["a", "b"], filter: { authors: ["y", "x"], kinds: [6, 1], limit: 5 } }),
  ).toBe(key);
  expect(generateTimelineKey({ urls: ["a"], filter: { authors: ["y", "x"], kinds: [6, 1] } })).not.toBe(key);
});

test("lists are merged newest first, and a shared event is taken once", () => {
  const [one, two, three, four] = [1, 2, 3, 4].map(createNote);
  const lists = [[four, two], [three, two, one], []].map((list) =>
    list.filter((event) => event !== undefined),
  );
  expect(getTimes(mergeTimelines(lists))).toEqual([4, 3, 2, 1]);
  expect(getTimes(mergeTimelines(lists, 3))).toEqual([4, 3, 2]);
  expect(mergeTimelines([])).toEqual([]);
});

const SPARING_URL = "wss://sparing.example/";

test.each([
  ["by itself", [URL, SPARING_URL]],
  ["together with others", [[URL, SPARING_URL]]],
])("nothing is left out of a relay that sends fewer than it is asked for, %s", async (_, urls) => {
  const { asked, open, loadMoreTimeline } = setUp();
  let answeredCount = 0;
  /** One has a note at each even time, the other at each odd one, and sends three at most. */
  function answerAll(): void {
    for (const subscription of asked.slice(answeredCount)) {
      const { until = 20, limit = 0 } = subscription.filters[0] ?? {};
      for (const url of subscription.urls) {
        const isSparing = url === SPARING_URL;
        const count = isSparing ? Math.min(limit, 3) : limit;
        const times = Array.from({ length: until }, (_, index) => until - index);
        const sent = times.filter((time) => (time % 2 === 1) === isSparing).slice(0, count);
        subscription.send(...sent.map(createNote));
        if (sent.length === count) subscription.cut(sent.at(-1) ?? 0);
        subscription.answer(url);
      }
    }
    answeredCount = asked.length;
  }
  const { reports, gaps, timelineKey } = await open(8, urls);
  answerAll();
  expect(gaps).toEqual([15]);
  const shown = reports.at(-1)?.[0].filter((time) => time >= 15) ?? [];
  for (let pageCount = 0; pageCount < 6; pageCount++) {
    const page = loadMoreTimeline(timelineKey, (shown.at(-1) ?? 0) - 1, 8);
    await settle();
    answerAll();
    shown.push(...getTimes(await page));
  }
  expect(shown).toEqual(Array.from({ length: 20 }, (_, index) => 20 - index));
});
