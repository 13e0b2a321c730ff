/*
 * Checks what Slingshot asks its service and what it makes of the answers, with the network
 * stubbed. The tests go from good answers through a missing record and useless answers to
 * questions that are refused before sending, and end with a service that stops responding.
 * Failures are compared by their whole message, which begins with the name of the method that was
 * called.
 */
import { afterEach, expect, test, vi } from "vitest";
import { SLINGSHOT_URL } from "../core/config.ts";
import { json, stubNetwork } from "./auth/testKit.ts";
import { Slingshot } from "./slingshot.ts";

afterEach(() => {
  // Only the timeout test fakes the timers; the last test needs real ones for its 5 ms limit.
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const did = "did:plc:ana2222222222222222222222";
const record = { repo: did, collection: "app.bsky.feed.post", rkey: "3k" };

test("reads a record, a handle's account and where an account's data lives", async () => {
  // Keyed by the method name that remains of the URL once the service's prefix is cut off; the
  // stub reports the query separately.
  const answers: Record<string, unknown> = {
    "com.atproto.repo.getRecord": { uri: "at://x", cid: "c", value: { text: "Hi" } },
    "com.atproto.identity.resolveHandle": { did },
    "blue.microcosm.identity.resolveMiniDoc": { did, pds: "https://pds.example.com", signing_key: "z1" },
  };
  const sent = stubNetwork(({ url }) => json(answers[url.replace(`${SLINGSHOT_URL}/xrpc/`, "")]));
  const slingshot = new Slingshot();
  expect(await slingshot.getRecord(record)).toMatchObject({ cid: "c", value: { text: "Hi" } });
  expect(await slingshot.resolveHandle("ana.example.com")).toBe(did);
  // The service's signing_key comes back as signingKey, and a handle it left out becomes null
  // instead of failing the call.
  expect(await slingshot.resolveMiniDoc(did)).toEqual({
    did,
    handle: null,
    pds: "https://pds.example.com",
    signingKey: "z1",
  });
  // In the order of the calls above, this shows the exact parameters of each, with nothing added.
  expect(sent.map(({ query }) => Object.fromEntries(query))).toEqual([
    record,
    { handle: "ana.example.com" },
    { identifier: did },
  ]);
});

type Call = (slingshot: Slingshot) => Promise<unknown>;
const getRecord: Call = (slingshot) => slingshot.getRecord(record);
const resolveMiniDoc: Call = (slingshot) => slingshot.resolveMiniDoc("ana.example.com");

test("a missing record is no failure", async () => {
  // The error code makes the difference, not the status: a 400 with another body is thrown as an
  // error in the table below.
  stubNetwork(() => json({ error: "RecordNotFound", message: "gone" }, 400));
  expect(await getRecord(new Slingshot())).toBeNull();
});

// Covers errors with and without a readable body, and successful answers that lack what was asked
// for. A 400 without a code is reported as InvalidRequest, a body of null counts as an incomplete
// document, and a did that isn't a DID counts as none.
test.each<[Call, () => Response, string]>([
  [getRecord, () => json({ message: "odd" }, 400), "getRecord: InvalidRequest odd"],
  [getRecord, () => new Response("", { status: 500 }), "getRecord: HTTP 500"],
  [resolveMiniDoc, () => json({ error: "Unknown" }, 404), "resolveMiniDoc: HTTP 404 Unknown"],
  [resolveMiniDoc, () => json({ did }), 'resolveMiniDoc: incomplete document for "ana.example.com"'],
  [resolveMiniDoc, () => json(null), 'resolveMiniDoc: incomplete document for "ana.example.com"'],
  [
    (slingshot) => slingshot.resolveHandle("ana.example.com"),
    () => json({ did: "nobody" }),
    'resolveHandle: no DID in response for "ana.example.com"',
  ],
])("a useless answer fails in words (%#)", async (call, answer, message) => {
  stubNetwork(answer);
  // Given an Error, toThrow compares the whole message; a plain string would also match a part of
  // it.
  await expect(call(new Slingshot())).rejects.toThrow(new Error(message));
});

// Each input breaks one rule: a repo must be a DID here, a collection needs more than one word,
// and neither a bare word as a handle nor an empty identifier will do.
test.each<[Call, string]>([
  [
    (slingshot) => slingshot.getRecord({ ...record, repo: "ana.example.com" }),
    'getRecord: invalid repo "ana.example.com"',
  ],
  [
    (slingshot) => slingshot.getRecord({ ...record, collection: "post" }),
    'getRecord: invalid collection "post"',
  ],
  [(slingshot) => slingshot.getRecord({ ...record, rkey: ".." }), 'getRecord: invalid rkey ".."'],
  [(slingshot) => slingshot.resolveHandle("ana"), 'resolveHandle: invalid handle "ana"'],
  [(slingshot) => slingshot.resolveMiniDoc(""), 'resolveMiniDoc: invalid identifier ""'],
])("a question that can't have an answer is never sent (%#)", async (call, message) => {
  const sent = stubNetwork(() => json({}));
  await expect(call(new Slingshot())).rejects.toThrow(new Error(message));
  // The stub would have answered, so the empty list shows that the check comes before the request.
  expect(sent).toHaveLength(0);
});

test("a silent service is given up", async () => {
  vi.useFakeTimers();
  // Settles only when its signal is aborted, and then with the signal's own reason. The test
  // passes only if Slingshot hands a signal to fetch and aborts it.
  const fetchImpl = (_url: string | URL, options?: RequestInit) =>
    new Promise<Response>((_resolve, reject) => {
      options?.signal?.addEventListener("abort", () => reject(options.signal?.reason));
    });
  // The expectation is set up before the clock moves, so the rejection already has a handler when
  // it comes.
  const outcome = expect(getRecord(new Slingshot({ fetchImpl, timeoutMs: 300 }))).rejects.toMatchObject({
    name: "TimeoutError",
    message: "getRecord: timed out after 300ms",
  });
  await vi.advanceTimersByTimeAsync(300);
  await outcome;
});

test("an answer that begins and never ends is given up", async () => {
  // Here fetch itself succeeds and only the body hangs, so the limit has to go on running while
  // the body is read.
  stubNetwork(() => new Response(new ReadableStream()));
  await expect(resolveMiniDoc(new Slingshot({ timeoutMs: 5 }))).rejects.toThrow("Timed out");
});
