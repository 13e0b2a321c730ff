/*
 * Takes signer addresses through both directions: a bunker URL is read and written back, a name is
 * looked up at its domain, and the address for signer apps is put together. Tests that may reach
 * the lookup replace the global fetch through stubAnswer, so no domain is asked, and the hook
 * after each test puts the real one back.
 */
import { afterEach, expect, test, vi } from "vitest";
import { createNostrConnectUri, parseBunkerInput, toBunkerUrl } from "./bunkerPointer.ts";

const KEY = "ab".repeat(32);
const RELAYS = ["wss://one.example", "wss://two.example:444/path"];

afterEach(() => void vi.unstubAllGlobals());

/**
 * The unused rest parameter gives the mock's calls a type whose entries can be read by index.
 */
function stubAnswer(answer: unknown) {
  const fetch = vi.fn(async (..._request: unknown[]) => Response.json(answer));
  vi.stubGlobal("fetch", fetch);
  return fetch;
}

test("a bunker URL is read, and written again", async () => {
  const pointer = { pubkey: KEY, relays: RELAYS, secret: "s3" };
  const url = `bunker://${KEY}?relay=wss%3A%2F%2Fone.example&relay=wss%3A%2F%2Ftwo.example%3A444%2Fpath&secret=s3`;
  expect(toBunkerUrl(pointer)).toBe(url);
  expect(await parseBunkerInput(url)).toEqual(pointer);
  const bare = `bunker://${KEY}`;
  // No relays and no secret make an empty query, and then the question mark is left out too.
  expect(toBunkerUrl({ pubkey: KEY, relays: [], secret: null })).toBe(bare);
  expect(await parseBunkerInput(bare)).toEqual({ pubkey: KEY, relays: [], secret: null });
});

// The URL pattern takes lowercase hex only and no angle brackets in the query. The bare key and
// the nsec texts have no dot, so they don't pass as a host either.
test.each([
  "",
  `bunker://${KEY.toUpperCase()}?relay=wss://one.example`,
  `bunker://${KEY}?relay=<b>`,
  KEY,
  "nsec1vl029mgpspedva04g90vltkh6fvh240zqtv9k0t9af8935ke9laqsnlfe5",
  "ada@nsec1vl029mgpspedva04g90vltkh6fvh240zqtv9k0t9af8935ke9laqsnlfe5",
])("%j is no remote signer, and nobody hears of it", async (text) => {
  const fetch = stubAnswer({});
  expect(await parseBunkerInput(text)).toBeUndefined();
  expect(fetch).not.toHaveBeenCalled();
});

test("a name leads to the signer that its domain tells", async () => {
  const fetch = stubAnswer({ names: { _: KEY, "a.b+c": KEY }, nip46: { [KEY]: RELAYS } });
  const pointer = { pubkey: KEY, relays: RELAYS, secret: null };
  expect(await parseBunkerInput("home.example")).toEqual(pointer);
  expect(await parseBunkerInput("a.b+c@home.example")).toEqual(pointer);
  expect(await parseBunkerInput("other@home.example")).toBeUndefined();
  const [first, second] = fetch.mock.calls;
  expect(String(first?.[0])).toBe("https://home.example/.well-known/nostr.json?name=_");
  // The plus sign has to arrive as %2B, since a bare one in a query is read as a space.
  expect(String(second?.[0])).toBe("https://home.example/.well-known/nostr.json?name=a.b%2Bc");
  expect(first?.[1]).toMatchObject({ redirect: "error" });
});

// An empty nip46 object still yields a signer, only without relays. Where nip46 is missing, or the
// name leads to no valid key, there is none.
test.each([
  [
    { names: { _: KEY }, nip46: {} },
    { pubkey: KEY, relays: [], secret: null },
  ],
  [{ names: { _: KEY } }, undefined],
  [{ names: { _: "somebody" }, nip46: {} }, undefined],
  [null, undefined],
])("a domain that answers %j", async (answer, pointer) => {
  stubAnswer(answer);
  expect(await parseBunkerInput("home.example")).toEqual(pointer);
});

test("the address for signer apps holds what is known, in its order", () => {
  const params = { clientPubkey: KEY, relays: RELAYS, secret: "s3" };
  const start = `nostrconnect://${KEY}?relay=wss%3A%2F%2Fone.example&relay=wss%3A%2F%2Ftwo.example%3A444%2Fpath&secret=s3`;
  expect(createNostrConnectUri(params)).toBe(start);
  // The optional parts follow after the secret as perms, name, url, whatever order the caller
  // used. The image isn't given and leaves no parameter.
  expect(createNostrConnectUri({ ...params, url: "https://c.example", name: "C", perms: ["a", "b"] })).toBe(
    `${start}&perms=a%2Cb&name=C&url=https%3A%2F%2Fc.example`,
  );
});
