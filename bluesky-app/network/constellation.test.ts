import { afterEach, expect, test, vi } from "vitest";
import { CONSTELLATION_URL } from "../core/config.ts";
import { json, stubNetwork } from "./auth/testKit.ts";
import { Constellation } from "./constellation.ts";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const subject = "at://did:plc:ana/app.bsky.feed.post/3k";
const source = "app.bsky.feed.post:reply.parent.uri";

/** An index that knows `count` links. */
function stubIndex(count: number) {
  return stubNetwork(({ query }) => {
    const start = Number(query.get("cursor") ?? 0);
    const end = Math.min(start + Number(query.get("limit")), count);
    const records = Array.from({ length: end - start }, (_, index) => ({
      did: "did:plc:ben",
      collection: "app.bsky.feed.post",
      rkey: String(start + index),
    }));
    return json({ total: count, records, cursor: end < count ? String(end) : null });
  });
}

test.each([
  { limit: 150, found: 150, requests: 2 },
  { limit: 30, found: 30, requests: 1 },
  { limit: undefined, found: 230, requests: 3 },
])("reads only as many pages as $limit links need", async ({ limit, found, requests }) => {
  const sent = stubIndex(230);
  const links = await new Constellation().getLinks({ subject, source, limit });
  expect(links.map(({ rkey }) => rkey)).toEqual(Array.from({ length: found }, (_, index) => String(index)));
  expect(sent).toHaveLength(requests);
  expect(sent[0]?.url).toBe(`${CONSTELLATION_URL}/xrpc/blue.microcosm.links.getBacklinks`);
  expect(Object.fromEntries(sent[0]?.query ?? [])).toEqual({ subject, source, limit: "100" });
});

test("entries that name no record are left out", async () => {
  const link = { did: "did:plc:ben", collection: "app.bsky.feed.post", rkey: "1" };
  stubNetwork(() => json({ records: [null, { did: "did:plc:ben" }, link] }));
  expect(await new Constellation().getLinks({ subject, source, limit: 9 })).toEqual([link]);
});

test("one time-out holds for all pages together and is told by its name", async () => {
  vi.useFakeTimers();
  const signals: (AbortSignal | null | undefined)[] = [];
  vi.stubGlobal("fetch", async (_url: string, { signal }: RequestInit) => {
    signals.push(signal);
    if (signals.length === 1) return json({ records: [], cursor: "next" });
    return new Promise((_resolve, reject) => {
      signal?.addEventListener("abort", () => reject(signal.reason));
    });
  });
  const links = new Constellation().getLinks({ subject, source, timeout: 2000 });
  const outcome = expect(links).rejects.toMatchObject({ name: "AbortError" });
  await vi.advanceTimersByTimeAsync(2000);
  await outcome;
  expect(signals).toHaveLength(2);
});

test.each([
  [() => json({ error: "BadSource", message: "No such path" }, 400), "getLinks: BadSource No such path"],
  [() => new Response("<html>", { status: 502 }), "getLinks: HTTP 502"],
  [() => json({ links: [] }), "getLinks: malformed response"],
])("an answer without links fails in words", async (answer, message) => {
  stubNetwork(answer);
  await expect(new Constellation().getLinks({ subject, source, limit: 1 })).rejects.toThrow(
    new Error(message),
  );
});
