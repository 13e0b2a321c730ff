import type { NostrEvent } from "nostr-tools/core";
import { expect, test, vi } from "vitest";
import { createFakeEvent } from "../../../services/events/createFakeEvent.ts";
import { createRelayMembershipService } from "./createRelayMembershipService.ts";

const URL = "wss://club.example/";
const [RELAY, ANNA, BERT] = ["f".repeat(64), "a".repeat(64), "b".repeat(64)] as const;

/** A relay that holds these events, or says nothing at all. */
function setUp(first: NostrEvent[] | "silent") {
  const relay = { holds: first };
  const fetchEvents = vi.fn(
    async (_urls: string[], _filter: unknown, { onanswer } = { onanswer: () => {} }) => {
      if (relay.holds === "silent") return [];
      onanswer();
      return relay.holds;
    },
  );
  return { relay, fetchEvents, service: createRelayMembershipService({ fetchEvents }) };
}

const createList = (id: string, ...members: string[]) =>
  createFakeEvent({ id, kind: 13534, tags: members.map((pubkey) => ["member", pubkey]) });

test("of two lists of one second the one with the lower id counts, and only what is a key", async () => {
  const { service } = setUp([createList("2", BERT), createList("1", ANNA, "B".repeat(64))]);
  expect(await service.checkMembership(URL, ANNA, RELAY)).toBe(true);
  expect(await service.checkMembership(URL, BERT, RELAY)).toBe(false);
});

test("a relay that didn't answer is asked again; one that did is not", async () => {
  const logged = vi.spyOn(console, "error").mockReturnValue();
  const { service, relay, fetchEvents } = setUp("silent");
  expect(await service.checkMembership(URL, ANNA, RELAY)).toBe(false);
  relay.holds = [createList("1", ANNA)];
  expect(await service.checkMembership(URL, ANNA, RELAY)).toBe(true);
  expect(fetchEvents).toHaveBeenCalledTimes(2);

  await service.removeMember(URL, ANNA);
  await service.addNewMember(URL, BERT);
  expect(await service.checkMembership(URL, ANNA, RELAY)).toBe(false);
  expect(await service.checkMembership(URL, BERT, RELAY)).toBe(true);
  expect(fetchEvents).toHaveBeenCalledTimes(2);
  logged.mockRestore();
});
