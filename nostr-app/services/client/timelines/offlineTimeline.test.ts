import type { NostrEvent } from "nostr-tools/core";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createFakeEvent } from "../../events/createFakeEvent.ts";
import { RelayPool } from "../../relays/relayPool.ts";
import { createTestSockets } from "../../relays/sockets/testSockets.ts";
import { createSubscriptions } from "../subscriptions.ts";
import { createTimelines } from "./timelines.ts";

const TODAY = 1_790_000_000;

// The device's clock is a day ahead.
beforeEach(() => void vi.useFakeTimers({ now: (TODAY + 86_400) * 1000 }));
afterEach(() => void vi.useRealTimers());

function setUp() {
  const { sockets, websocketImplementation } = createTestSockets((socket) => socket.open());
  const signatureChecks = { prepare: () => {}, check: async (event: NostrEvent) => event };
  const pool = new RelayPool({ websocketImplementation, signatureChecks });
  const subscriptions = createSubscriptions({
    pool,
    announcements: new EventTarget(),
    getSigner: () => undefined,
    getPubkey: () => undefined,
    isChosenRelay: () => true,
    getBrowsingRelays: () => [],
    wantRelays: () => {},
    trackEventSeenOn: () => {},
  });
  const cache = new Map<string, NostrEvent>();
  const timelines = createTimelines({
    ...subscriptions,
    fetchEvent: async (id) => cache.get(id),
    addEventToCache: (event) => void cache.set(event.id, event),
    getEventHints: () => [],
    database: { putEvents: async () => {} },
  });
  return { ...timelines, pool, sockets };
}

const settle = () => vi.advanceTimersByTimeAsync(0);
const createNote = (created_at: number) =>
  createFakeEvent({
    created_at,
    id: created_at.toString(16).padStart(64, "0"),
    pubkey: "a".repeat(64),
    sig: "0".repeat(128),
  });

test("a list opened without a network fills up when it is back, with a wrong clock too", async () => {
  const { pool, sockets, subscribeTimeline } = setUp();
  const onEvents = vi.fn();
  const onNew = vi.fn();

  pool.setNetworkOnline(false);
  const request = { urls: ["wss://relay.example/"], filter: { kinds: [1], limit: 20 } };
  const { closer } = await subscribeTimeline([request], { onEvents, onNew });
  await vi.advanceTimersByTimeAsync(10_000);
  expect(onEvents.mock.calls).toEqual([[[], true]]);

  pool.setNetworkOnline(true);
  await pool.checkRelays();
  const note = createNote(TODAY);
  sockets[0]?.say("EVENT", sockets[0].subscriptionIds[0], note);
  await settle();
  expect(onNew.mock.calls).toEqual([[note]]);
  closer();
});

test("after the device has slept, pages go on where the newest notes end", async () => {
  const { pool, sockets, subscribeTimeline, loadMoreTimeline } = setUp();
  const onGap = vi.fn();
  const request = { urls: ["wss://relay.example/"], filter: { kinds: [1], limit: 2 } };
  const { closer, timelineKey } = await subscribeTimeline([request], { onEvents: () => {}, onGap });
  async function answer(...times: number[]): Promise<void> {
    await settle();
    const socket = sockets.at(-1);
    const id = socket?.subscriptionIds.at(-1);
    for (const time of times) socket?.say("EVENT", id, createNote(time));
    socket?.say("EOSE", id);
    await settle();
  }
  await answer(TODAY + 20, TODAY + 10);
  expect(onGap).not.toHaveBeenCalled();
  void pool.checkRelays();
  await answer(TODAY + 90, TODAY + 80);
  expect(onGap.mock.calls).toEqual([[TODAY + 80]]);

  const page = loadMoreTimeline(timelineKey, TODAY + 79, 2);
  await answer(TODAY + 70, TODAY + 60);
  expect((await page).map(({ created_at }) => created_at - TODAY)).toEqual([70, 60]);
  closer();
});
