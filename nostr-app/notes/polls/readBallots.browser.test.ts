import { afterEach, expect, test, vi } from "vitest";
import { getTestRelay } from "../../../practice/nostr/testRelay.ts";
import { createPerson, createTestClient } from "../../services/client/testClient.ts";
import { createPollResultsService } from "./createPollResultsService.ts";

afterEach(() => void vi.restoreAllMocks());

const POLL = "a".repeat(64);
const BEGAN_AT = 1_700_000_000;

test("a poll with more votes than a relay sends at a time counts all of them, and asks on after a relay that was lost", async () => {
  const relays = [getTestRelay("ballots-0"), getTestRelay("ballots-1")] as const;
  const vote = (index: number, choice: string) =>
    createPerson().sign({
      kind: 1018,
      tags: [
        ["e", POLL],
        ["response", choice],
      ],
      // Two of them at a time.
      created_at: BEGAN_AT + Math.floor(index / 2),
    });
  const early = Array.from({ length: 80 }, (_, index) => vote(index, "x"));
  const late = Array.from({ length: 60 }, (_, index) => vote(100 + index, "y"));
  const elsewhere = vote(0, "x");
  await relays[0].publish(...early, ...late);
  await relays[1].publish(...late, elsewhere);
  for (const relay of relays) await relay.behave({ maxLimit: 50 });

  const { client } = createTestClient([...relays]);
  const service = createPollResultsService(client);
  const load = async () => {
    const urls = relays.map(({ url }) => url);
    const { results, newestAt } = (await service.fetchResults(POLL, urls, ["x", "y"], false)) ?? {};
    return { x: results?.x?.size, y: results?.y?.size, newestAt };
  };
  await relays[1].behave({ refusesConnections: true });
  expect(await load()).toEqual({ x: 80, y: 60, newestAt: undefined });
  await relays[1].behave({ refusesConnections: false });
  const newestAt = BEGAN_AT + 79;
  await expect.poll(load).toEqual({ x: 81, y: 60, newestAt });
});
