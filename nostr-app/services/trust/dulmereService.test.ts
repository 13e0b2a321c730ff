/*
 * Runs the trust service against a stubbed fetch, so that a test decides what comes back and can
 * count the requests. Each test creates its own service and so begins with empty caches, while the
 * two mocks are shared and emptied in between. The clock is faked because a failed look-up is
 * remembered for a minute.
 */
import type { NostrEvent } from "nostr-tools/core";
import { finalizeEvent, generateSecretKey } from "nostr-tools/pure";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createDulmereService } from "./dulmereService.ts";

const request = vi.fn<typeof fetch>();
const updateProfileEventCache = vi.fn(async (_event: NostrEvent) => {});

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal("fetch", request);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  // Drops the answers along with the calls, so that none serves the next test. The other mock
  // loses only its calls.
  request.mockReset();
  updateProfileEventCache.mockClear();
});

const createPubkey = (number: number) => number.toString(16).padStart(64, "0");
const start = () => createDulmereService({ updateProfileEventCache });

function createProfile(name: string, percentile = 80) {
  const draft = { kind: 0, created_at: 1, tags: [], content: JSON.stringify({ name }) };
  return { event: { ...finalizeEvent(draft, generateSecretKey()) }, percentile };
}

test("people are asked about together, once, and whom the service doesn't know nobody trusts", async () => {
  // The 60 keys go out as 50 and 10, hence two requests. Both answers name only key 1: the others
  // read as 0, and its later look-up comes from the cache.
  request.mockImplementation(async () => Response.json({ [createPubkey(1)]: { percentile: 72 } }));
  const { fetchUserPercentile } = start();
  const pubkeys = Array.from({ length: 60 }, (_, index) => createPubkey(index));
  const percentiles = await Promise.all(pubkeys.map(fetchUserPercentile));
  expect(percentiles.slice(0, 3)).toEqual([0, 72, 0]);
  expect(await fetchUserPercentile(createPubkey(1))).toBe(72);
  expect(request).toHaveBeenCalledTimes(2);
});

test("a failure is asked again after a minute", async () => {
  // Status 200 counts as ok, so it is parsing the body that fails. The second null is the
  // remembered one: a new request would already give 9.
  request.mockResolvedValueOnce(new Response("<html>", { status: 200 }));
  request.mockImplementation(async () => Response.json({ [createPubkey(1)]: { percentile: 9 } }));
  const { fetchUserPercentile } = start();
  expect(await fetchUserPercentile(createPubkey(1))).toBeNull();
  expect(await fetchUserPercentile(createPubkey(1))).toBeNull();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await fetchUserPercentile(createPubkey(1))).toBe(9);
});

test("forged profiles are left out, and a found person needs no second look-up", async () => {
  const [real, forged] = [createProfile("Edda"), createProfile("Teo")];
  // The second event keeps the signature made for other content, and null holds no event. Three
  // results are fewer than the default limit of 20, so no further page is asked for.
  const results = [real, { ...forged, event: { ...forged.event, content: '{"name":"Edda"}' } }, null];
  request.mockImplementation(async () => Response.json(results));
  const { searchUsers, fetchUserPercentile } = start();
  expect(await searchUsers("ed")).toMatchObject([{ username: "Edda" }]);
  expect(updateProfileEventCache).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ id: real.event.id }),
  );
  expect(await fetchUserPercentile(real.event.pubkey)).toBe(80);
  expect(request).toHaveBeenCalledTimes(1);
});

function answerSearches(results: unknown[]): void {
  request.mockImplementation(async (url) => {
    const parameters = new URL(String(url)).searchParams;
    const offset = Number(parameters.get("offset"));
    return Response.json(results.slice(offset, offset + Number(parameters.get("limit"))));
  });
}

test("a page without its forged profiles is filled up, so that it doesn't pass for the last one", async () => {
  // With a limit of 2 the first page is a and the empty object. One was dropped, so one more is
  // asked for from offset 2: b.
  answerSearches([createProfile("a"), {}, createProfile("b"), createProfile("c")]);
  const names = (await start().searchUsers("x", 2)).map(({ username }) => username);
  expect(names).toEqual(["a", "b"]);
});

test("pages of a search are put together, and a private key stays here", async () => {
  answerSearches(["a", "b", "c", "d"].map((name) => createProfile(name)));
  const { searchUsers } = start();
  await searchUsers("x", 2);
  await searchUsers("x", 2, 2);
  // The two pages have left four people in the cache, so the first three need no request.
  expect((await searchUsers("x", 3)).map(({ username }) => username)).toEqual(["a", "b", "c"]);
  expect(await searchUsers(`NSEC1${"Q".repeat(58)}`)).toEqual([]);
  expect(request).toHaveBeenCalledTimes(2);
});
