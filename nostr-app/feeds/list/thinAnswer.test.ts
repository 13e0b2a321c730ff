/*
 * Plays relays that fall silent, break off or answer in part, and checks whether the feed rests on
 * its stored notes. setUp builds a timeline over scripted questions: opening it fills the asked
 * list, and the tests then decide what each question receives. Time is faked, so retries happen
 * only when a test advances the clock.
 */
import { matchFilter } from "nostr-tools/filter";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createTestTimelines } from "../../services/client/timelines/testTimelines.ts";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { createFeedTimeline } from "./feedTimeline.ts";

// The faked clock stands at 1000 seconds, later than every note used here.
beforeEach(() => void vi.useFakeTimers({ now: 1_000_000 }));
afterEach(() => void vi.useRealTimers());

/**
 * The time doubles as the id, so 500 from the store and 500 from the relay are the same event.
 */
const createNote = (created_at: number) => createFakeEvent({ created_at, id: String(created_at) });

/** A feed for which three notes are stored. */
function setUp(urls: string[]) {
  const { asked, timelines } = createTestTimelines();
  const timeline = createFeedTimeline(
    {
      client: {
        ...timelines,
        getEventsFromIndexed: async () => [500, 400, 300].map(createNote),
        determineRelaysByFilter: async () => [],
      },
      addRepliesToThread: () => {},
      untilNamesAsked: async () => {},
    },
    { subRequests: [{ urls, filter: { authors: [""] } }], limit: 200, storedFilter: {} },
    { startLogin: () => {}, chooseDirect: (arrivals) => arrivals, isReadingBelow: () => false },
  );
  return { asked, timeline };
}

test.each([
  ["silent", []],
  ["lost at its first note", [600]],
])(
  "what was written since the last visit comes once a relay is there again that was %s",
  async (_, heard) => {
    // The relay lacks 300, which is only stored, and the list expected at the end lacks it too.
    const relay = [600, 590, 550, 500, 400].map(createNote);
    const { asked, timeline } = setUp(["wss://one.example/"]);
    const leave = timeline.open();
    await vi.advanceTimersByTimeAsync(0);
    asked[0]?.send(...heard.map(createNote));
    asked[0]?.giveUp();
    await vi.advanceTimersByTimeAsync(0);
    expect(timeline.get().restsOnStored).toBe(true);

    // From now on the relay answers whatever it is asked.
    let answeredCount = 1;
    // Each step lets 30 seconds pass and then answers what was asked meanwhile; the count starts
    // at 1 because the first question was already given up.
    for (let step = 0; step < 5; step += 1) {
      await vi.advanceTimersByTimeAsync(30_000);
      for (const question of asked.slice(answeredCount)) {
        const [filter = {}] = question.filters;
        // Each note's own author replaces the filter's, so the other conditions decide what is
        // sent.
        question.send(...relay.filter((note) => matchFilter({ ...filter, authors: [note.pubkey] }, note)));
        question.answer();
      }
      answeredCount = asked.length;
    }
    expect(asked.length).toBeGreaterThan(1);
    expect(timeline.get().events.map(({ created_at }) => created_at)).toEqual([600, 590, 550, 500, 400]);
    // Pages go on from there, and not from the oldest stored note.
    expect(timeline.get().restsOnStored).toBe(false);
    leave();
  },
);

test("beside a dead relay, one that sends few notes at a time leaves none out since the last visit", async () => {
  const { asked, timeline } = setUp(["wss://one.example/", "wss://dead.example/"]);
  const leave = timeline.open();
  await vi.advanceTimersByTimeAsync(0);
  asked[0]?.send(createNote(600), createNote(590));
  asked[0]?.cut(590);
  asked[0]?.answer();
  // Nothing is awaited before the check, so it reads the state just as this call leaves it.
  asked[0]?.giveUp();
  // Otherwise the stored notes would follow at once, and pages come only below them.
  expect(timeline.get().restsOnStored).toBe(false);
  leave();
});
