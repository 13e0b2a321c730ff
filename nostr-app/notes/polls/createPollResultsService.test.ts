import type { Filter } from "nostr-tools/filter";
import { expect, test } from "vitest";
import type { FetchEventsOptions } from "../../services/client/lookups/eventLookups.ts";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { createPollResultsService } from "./createPollResultsService.ts";

const POLL = "a".repeat(64);
const nowSeconds = () => Math.floor(Date.now() / 1000);

const vote = (pubkey: string, created_at: number, ...options: string[]) =>
  createFakeEvent({ kind: 1018, pubkey, created_at, tags: options.map((id) => ["response", id]) });

/** A relay with these ballots, which can fall silent. */
function startPoll(ballots: ReturnType<typeof vote>[], isMultipleChoice = true) {
  const relay = { isSilent: false, ballots, filters: [] as Filter[] };
  const service = createPollResultsService({
    async fetchEvents(
      _urls: string[],
      filter: Filter | Filter[],
      { onanswer, onevent }: FetchEventsOptions = {},
    ) {
      const { since = 0 } = [filter].flat()[0] ?? {};
      relay.filters.push(...[filter].flat());
      if (relay.isSilent) return [];
      onanswer?.("wss://relay.example/");
      const found = relay.ballots.filter(({ created_at }) => created_at >= since);
      for (const ballot of found) onevent?.(ballot);
      return found;
    },
  });
  const load = (endsAt?: number) =>
    service.fetchResults(POLL, ["wss://relay.example/"], ["x", "y"], isMultipleChoice, endsAt);
  const count = () => {
    const { totalVotes, results } = service.getPollResults(POLL) ?? {};
    return [totalVotes, results?.x?.size, results?.y?.size];
  };
  return { service, relay, load, count };
}

test("each person has one ballot, the newest; options that the poll lacks don't count", async () => {
  const { load, count } = startPoll([
    vote("ada", 10, "x"),
    vote("ada", 20, "y"),
    vote("ben", 15, "x", "y", "z"),
    vote("eve", 15, "z"),
  ]);
  await load();
  expect(count()).toEqual([3, 1, 2]);
});

test("where one may be chosen, who chose two has no ballot", async () => {
  const { load, count } = startPoll([vote("ada", 10, "x", "y"), vote("ben", 10, "y")], false);
  await load();
  expect(count()).toEqual([1, 0, 1]);
});

test("without an answer nothing is known, and the old votes come once relays are back", async () => {
  const { relay, load, count } = startPoll([vote("ada", 10, "x")]);
  relay.isSilent = true;
  expect(await load()).toBeUndefined();
  relay.isSilent = false;
  await load();
  expect(count()).toEqual([1, 1, 0]);
});

test("the older votes of a relay that was silent come with the next look, also when the poll is over", async () => {
  const ballots = new Map([
    ["wss://one.example/", vote("ada", 20, "x")],
    ["wss://two.example/", vote("ben", 10, "y")],
  ]);
  const urls = [...ballots.keys()];
  const answering = new Set(urls.slice(0, 1));
  const service = createPollResultsService({
    async fetchEvents(_urls, filter, { onanswer, onevent } = {}) {
      const { since = 0 } = [filter].flat()[0] ?? {};
      for (const url of answering) onanswer?.(url);
      const all = [...answering].flatMap((url) => ballots.get(url) ?? []);
      const found = all.filter(({ created_at }) => created_at >= since);
      for (const ballot of found) onevent?.(ballot);
      return found;
    },
  });
  const countVotes = async () => (await service.fetchResults(POLL, urls, ["x", "y"], false, 30))?.totalVotes;
  expect(await countVotes()).toBe(1);
  for (const url of urls) answering.add(url);
  expect(await countVotes()).toBe(2);
});

test("later only newer ballots are asked for, by their own dates and not by the clock of one who is ahead", async () => {
  const ahead = vote("eve", nowSeconds() + 90_000, "x");
  const { relay, load, count } = startPoll([vote("ada", 10, "x"), ahead]);
  await load();
  relay.ballots.push(vote("ben", 11, "y"));
  await load();
  expect(relay.filters.map(({ since }) => since)).toEqual([undefined, 10]);
  expect(count()).toEqual([3, 2, 1]);
});

test("an own vote counts at once and not again when relays send it", async () => {
  const { service, relay, load, count } = startPoll([vote("ada", 10, "x")]);
  service.addPollResponse(POLL, "me", ["y"]);
  expect(service.getPollResults(POLL)).toBeUndefined();
  await load();
  service.addPollResponse(POLL, "me", ["y"]);
  relay.ballots.push(vote("me", 12, "y"));
  await load();
  expect(count()).toEqual([2, 1, 1]);
});

test("views that ask at the same moment share a request; a poll that is over is asked for once", async () => {
  const { relay, load } = startPoll([vote("ada", 10, "x")]);
  await Promise.all([load(100), load(100)]);
  await load(100);
  expect(relay.filters).toHaveLength(1);
});
