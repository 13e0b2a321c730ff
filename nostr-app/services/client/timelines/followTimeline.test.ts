import type { NostrEvent } from "nostr-tools/core";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createFakeEvent } from "../../events/createFakeEvent.ts";
import { followTimeline } from "./followTimeline.ts";
import { createTestTimelines } from "./testTimelines.ts";

beforeEach(() => void vi.useFakeTimers({ now: 1_000_000_000 }));
afterEach(() => void vi.useRealTimers());

const createNotes = (...times: number[]) =>
  times.map((created_at) => createFakeEvent({ created_at, id: String(created_at) }));

test.each([
  ["ends above what the list has", undefined, [90, 80], [80]],
  ["ends with a note of the list", undefined, [90, 50], []],
  ["is shorter than it could be", undefined, [90], []],
  ["ends above what it had told when it was lost", 40, [90, 50], [50]],
  ["ends with what it had then", 60, [90, 60], []],
])(
  "a relay that comes late tells of a gap when its answer %s (known until %s): %j",
  async (_case, completeUntil, times, expected) => {
    const { asked, timelines } = createTestTimelines();
    const ended = new AbortController();
    const gaps: number[] = [];
    let list: NostrEvent[] = [];
    await followTimeline(
      timelines,
      [{ urls: ["wss://one.example/", "wss://late.example/"], filter: { kinds: [1], limit: 2 } }],
      {
        beginList: (events) => {
          list = events;
        },
        joinList: () => {},
        onNew: () => {},
        onGap: (completeFrom) => void gaps.push(completeFrom),
        has: ({ id }) => list.some((event) => event.id === id),
        getCompleteUntil: () => completeUntil,
      },
      { signal: ended.signal, area: "test" },
    );
    await vi.advanceTimersByTimeAsync(0);
    asked[0]?.send(...createNotes(50));
    asked[0]?.answer();
    if (completeUntil) asked[0]?.lose("wss://late.example/");
    asked[0]?.giveUp();
    await vi.advanceTimersByTimeAsync(30_000);
    expect(asked[1]?.urls).toEqual(["wss://late.example/"]);
    asked[1]?.send(...createNotes(...times));
    asked[1]?.answer();
    expect(gaps).toEqual(expected);
    ended.abort();
  },
);

test("a relay that is lost again before it has told of anything new counts as lost since the first time", async () => {
  const { asked, timelines } = createTestTimelines();
  const url = "wss://one.example/";
  const onGap = vi.fn();
  let completeUntil = 60;
  await followTimeline(
    timelines,
    [{ urls: [url], filter: { kinds: [1], limit: 2 } }],
    {
      beginList: () => {},
      joinList: () => {},
      onNew: () => {},
      onGap,
      getCompleteUntil: () => completeUntil,
    },
    { signal: new AbortController().signal, area: "test" },
  );
  async function loseAndAnswer(...times: number[]): Promise<void> {
    asked.at(-1)?.lose(url);
    await vi.advanceTimersByTimeAsync(120_000);
    asked.at(-1)?.send(...createNotes(...times));
    asked.at(-1)?.answer();
  }
  await vi.advanceTimersByTimeAsync(0);
  asked[0]?.answer();
  await loseAndAnswer(80);
  completeUntil = 80;
  await loseAndAnswer(90, 70);
  expect(onGap.mock.calls).toEqual([[70]]);

  asked.at(-1)?.send(...createNotes(95));
  completeUntil = 95;
  await loseAndAnswer(99, 95);
  expect(onGap.mock.calls).toEqual([[70]]);
});

test("a relay that is asked for the first time when the list is there already tells of such a gap, too", async () => {
  const { asked, timelines } = createTestTimelines();
  const onGap = vi.fn();
  await followTimeline(
    timelines,
    [{ urls: ["wss://new.example/"], filter: { kinds: [1], limit: 2 } }],
    { joinList: () => {}, onNew: () => {}, onGap },
    { signal: new AbortController().signal, area: "test" },
  );
  await vi.advanceTimersByTimeAsync(0);
  asked[0]?.send(...createNotes(90, 80));
  asked[0]?.answer();
  expect(onGap.mock.calls).toEqual([[80]]);
});

test.each([
  [true, [90, 80], [80]],
  [true, [90], []],
  [false, [90, 80], []],
])(
  "a first answer that joins what somebody reads (%s) may leave notes out: %j",
  async (isRead, times, expected) => {
    const { asked, timelines } = createTestTimelines();
    const gaps: number[] = [];
    await followTimeline(
      timelines,
      [{ urls: ["wss://one.example/"], filter: { kinds: [1], limit: 2 } }],
      {
        beginList: () => {},
        hasJoinedOlder: () => isRead,
        joinList: () => {},
        onNew: () => {},
        onGap: (completeFrom) => void gaps.push(completeFrom),
        // It has the answer by then.
        has: () => true,
      },
      { signal: new AbortController().signal, area: "test" },
    );
    await vi.advanceTimersByTimeAsync(0);
    asked[0]?.send(...createNotes(...times));
    asked[0]?.answer();
    expect(gaps).toEqual(expected);
  },
);
