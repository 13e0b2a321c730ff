/*
 * Plays through what happens to a new record when a request or its answer gets lost, against a
 * small server in memory. `createServer` stores records by URI and notes the key of each write,
 * and the tests compare the two: how many records exist, and how many keys were used for them.
 */
import { expect, test } from "vitest";
import { ANA, connect, faultOf } from "./testKit.ts";

const BEN = "did:plc:ben2222222222222222222222";
const CID = "bafyreidfayvfuwqa7qlnopdjiqrxzs6blmoeu4rujcjtnci5beludirz2a";
const list = { purpose: "app.bsky.graph.defs#curatelist", name: "Birds", createdAt: "2026-01-01T00:00:00Z" };

/** A data server like the reference one, which refuses a key that is taken; `loses` tells which answers get lost. */
function createServer(loses: (count: number) => "request" | "answer" | undefined) {
  const records = new Map<string, Record<string, unknown>>();
  const keys: string[] = [];
  const { api, sent } = connect(({ nsid, json, query }) => {
    if (nsid.endsWith("getRecord")) {
      const uri = `at://${ANA}/${query.get("collection")}/${query.get("rkey")}`;
      const value = records.get(uri);
      return value
        ? Response.json({ uri, cid: CID, value })
        : Response.json({ error: "RecordNotFound" }, { status: 400 });
    }
    const { collection, rkey, record } = json as Record<"collection" | "rkey", string> & { record: object };
    const uri = `at://${ANA}/${collection}/${rkey}`;
    // Noted before anything can get lost, so `keys` counts the writes that never arrived too, but
    // not the lookups, which have returned above.
    keys.push(rkey);
    const lost = loses(keys.length);
    if (lost === "request") throw new TypeError("Failed to fetch");
    // Only creating is refused for a key that is taken; a put goes on and overwrites.
    if (nsid.endsWith("createRecord") && records.has(uri)) return Response.json({}, { status: 500 });
    records.set(uri, { ...record });
    if (lost === "answer") throw new TypeError("Failed to fetch");
    return Response.json({ uri, cid: CID });
  });
  return { api, sent, keys, records };
}

test("what is asked for again after a lost answer is there once", async () => {
  const { api, sent, keys, records } = createServer((count) => (count === 1 ? "answer" : undefined));
  const follow = () => api.createFollowRecord({ did: BEN });
  await expect(follow()).rejects.toThrow("Failed to fetch");
  const [uri] = records.keys();
  expect(await follow()).toEqual({ uri, cid: CID });
  // One write in all: the second try found the record by its lookup and created nothing.
  expect([records.size, keys.length]).toEqual([1, 1]);
  // Following once more, later, is a new wish.
  await follow();
  expect(new Set(keys).size).toBe(2);
  expect(sent.map(faultOf)).toEqual(sent.map(() => null));
});

test("a request that never arrived is sent again under its key", async () => {
  const { api, keys, records } = createServer((count) => (count === 1 ? "request" : undefined));
  await expect(api.createFollowRecord({ did: BEN })).rejects.toThrow();
  await api.createFollowRecord({ did: BEN });
  // Two writes were sent, but under one key, since the failed try's key was kept.
  expect([records.size, new Set(keys).size]).toEqual([1, 1]);
});

test("a refusal counts only when the record isn't there", async () => {
  // While this is true the lookup after the refusal finds nothing, so the refusal itself is
  // thrown. Afterwards the second try finds the record before it would create one.
  let isDown = true;
  const { api } = connect(({ nsid }) =>
    nsid.endsWith("getRecord") && !isDown
      ? Response.json({ cid: CID })
      : Response.json({ error: "RecordNotFound" }, { status: 400 }),
  );
  await expect(api.createFollowRecord({ did: BEN })).rejects.toMatchObject({ status: 400 });
  isDown = false;
  expect(await api.createFollowRecord({ did: BEN })).toMatchObject({ cid: CID });
});

test("under a chosen key the next try changes what the one before has made, also from another page", async () => {
  // The first write creates the record, the second puts the new name over it, and both answers get
  // lost. The third call can't know which content arrived, so it puts its own again.
  const { api, records } = createServer((count) => (count === 1 || count === 2 ? "answer" : undefined));
  const key = "3lkeykeykey22";
  const names = () => [...records.values()].map(({ name }) => name);
  await expect(api.createListRecord(list, key)).rejects.toThrow();
  await expect(api.createListRecord({ ...list, name: "Rare birds" }, key)).rejects.toThrow();
  await api.createListRecord({ ...list, name: "Rare birds" }, key);
  expect(names()).toEqual(["Rare birds"]);
  // Nothing is known of the earlier tries any more, as on a new page.
  await api.createListRecord({ ...list, name: "Rarest birds" }, key);
  // Creating was refused because the key is taken, and the record found there was then
  // overwritten.
  expect(names()).toEqual(["Rarest birds"]);
  await api.createListRecord(list, "3lkeykeykey23");
  expect(names()).toEqual(["Rarest birds", "Birds"]);
});
