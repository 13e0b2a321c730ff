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

test("a list opened without a network fills up when it is back, with a wrong clock too", async () => {
  const { sockets, websocketImplementation } = createTestSockets((socket) => socket.open());
  const signatureChecks = { prepare: () => {}, check: async (event: NostrEvent) => event };
  const pool = new RelayPool({ websocketImplementation, signatureChecks });
  const subscriptions = createSubscriptions({
    pool,
    announcements: new EventTarget(),
    getSigner: () => undefined,
    trackEventSeenOn: () => {},
  });
  const { subscribeTimeline } = createTimelines({
    ...subscriptions,
    fetchEvent: async () => undefined,
    addEventToCache: () => {},
    getEventHints: () => [],
    database: { putEvents: async () => {} },
  });
  const onEvents = vi.fn();
  const onNew = vi.fn();

  pool.setNetworkOnline(false);
  const request = { urls: ["wss://relay.example/"], filter: { kinds: [1], limit: 20 } };
  const { closer } = await subscribeTimeline([request], { onEvents, onNew });
  await vi.advanceTimersByTimeAsync(10_000);
  expect(onEvents.mock.calls).toEqual([[[], true]]);

  pool.setNetworkOnline(true);
  await pool.checkRelays();
  const note = createFakeEvent({ created_at: TODAY, pubkey: "a".repeat(64), sig: "0".repeat(128) });
  sockets[0]?.say("EVENT", sockets[0].subscriptionIds[0], note);
  await vi.advanceTimersByTimeAsync(0);
  expect(onNew.mock.calls).toEqual([[note]]);
  closer();
});
