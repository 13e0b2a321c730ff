import type { Filter } from "nostr-tools/filter";
import { nprofileEncode } from "nostr-tools/nip19";
import { expect, test, vi } from "vitest";
import { createFakeEvent } from "../../events/createFakeEvent.ts";
import { createBigRelayEvents } from "../lookups/bigRelayEvents.ts";
import { createTestSubscriptions } from "../testSubscriptions.ts";
import { createProfiles } from "./profiles.ts";
import { createUserIndex } from "./userIndex.ts";

test("whom only the relay in the code knows is read where the relay list there says", async () => {
  const pubkey = "a".repeat(64);
  const hint = "wss://small.example/";
  const own = "wss://own.example/";
  const stored = new Map<number, ReturnType<typeof createFakeEvent> | null>();
  const database = {
    getReplaceableEvent: async () => undefined,
    getManyReplaceableEvents: async (_: string[], kind: number) => [stored.get(kind)],
    putReplaceableEvent: async (event: ReturnType<typeof createFakeEvent>) => {
      stored.set(event.kind, event);
      return event;
    },
    putNullReplaceableEvent: async () => null,
  };
  const { subscribe, asked } = createTestSubscriptions();
  const bigRelayEvents = createBigRelayEvents({ subscribe, database, isOnionFilteredOut: () => true });
  const events = [
    createFakeEvent({ kind: 0, pubkey, content: JSON.stringify({ name: "Ann" }) }),
    createFakeEvent({ kind: 10002, pubkey, tags: [["r", own]] }),
  ];
  const { fetchProfile } = createProfiles({
    ...bigRelayEvents,
    ...createUserIndex(),
    database,
    fetchFollowings: async () => [],
    getBrowsingRelays: () => [],
    isChosenRelay: () => true,
    getPubkey: () => undefined,
    fetchEventFromRelays: async ([url], { kinds }: Filter) =>
      url === hint ? events.find(({ kind }) => kinds?.includes(kind)) : undefined,
  });

  const finding = fetchProfile(nprofileEncode({ pubkey, relays: [hint] }));
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  for (const _ of asked[0]?.urls ?? []) asked[0]?.answer();
  expect((await finding)?.username).toBe("Ann");
  expect((await bigRelayEvents.fetchRelayList(pubkey, 1)).write).toEqual([own]);
});

test("a row that asks for its author in several places reads the database once, and the next one sees what is new", async () => {
  const pubkey = "a".repeat(64);
  let name = "Ann";
  const getReplaceableEvent = vi.fn(async () =>
    createFakeEvent({ id: name, kind: 0, pubkey, content: JSON.stringify({ name }) }),
  );
  const database = {
    getReplaceableEvent,
    getManyReplaceableEvents: async () => [],
    putReplaceableEvent: async (event: ReturnType<typeof createFakeEvent>) => event,
    putNullReplaceableEvent: async () => null,
  };
  const { subscribe } = createTestSubscriptions();
  const { fetchProfile } = createProfiles({
    ...createBigRelayEvents({ subscribe, database, isOnionFilteredOut: () => true }),
    ...createUserIndex(),
    database,
    fetchFollowings: async () => [],
    getBrowsingRelays: () => [],
    isChosenRelay: () => true,
    getPubkey: () => undefined,
    fetchEventFromRelays: async () => undefined,
  });
  const profiles = await Promise.all(
    [pubkey, nprofileEncode({ pubkey }), pubkey].map((id) => fetchProfile(id)),
  );
  expect(profiles.map((profile) => profile?.username)).toEqual(["Ann", "Ann", "Ann"]);
  expect(getReplaceableEvent).toHaveBeenCalledTimes(1);
  name = "Bea";
  expect((await fetchProfile(pubkey))?.username).toBe("Bea");
});
