/*
 * Checks how handles, DIDs and data server addresses are looked up, with a stubbed network in
 * place of the three identity services. Tests replace single answers and count the recorded
 * requests, which tells a remembered answer from a newly fetched one. Expiry is measured on the
 * page's clock, so fake timers move it to the millisecond before a limit and then onto it. Tests
 * of lookups by handle create their own resolver, because its maps carry state from one call to
 * the next. The last tests call the DID document functions directly, without a resolver.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { HANDLE_RESOLVER_SERVICE_URL, PLC_DIRECTORY_URL, SLINGSHOT_URL } from "../../core/config.ts";
import { json, type SentRequest, stubNetwork } from "../auth/testKit.ts";
import { findServiceEndpointInDidDoc, resolveDid } from "./didDocument.ts";
import { HandleNotFoundError } from "./errors.ts";
import { getServiceEndpointForHandle, IdentityResolver } from "./identityResolver.ts";

const DID = "did:plc:ana";
const HANDLE = "ana.example.com";
const didDoc = {
  id: DID,
  alsoKnownAs: [`at://${HANDLE}`],
  service: [
    { id: "#atproto_pds", type: "AtprotoPersonalDataServer", serviceEndpoint: "https://pds.example.com" },
  ],
};

/** The three services that know identities; a test replaces the answers that it is about. */
function answerIdentity(overrides: Partial<Record<"resolver" | "plc" | "slingshot", () => Response>> = {}) {
  // The service is recognised by the start of the address, so one stub serves a lookup that goes
  // through several of them.
  return (request: SentRequest) => {
    if (request.url.startsWith(HANDLE_RESOLVER_SERVICE_URL))
      return (overrides.resolver ?? (() => json({ did: DID })))();
    if (request.url.startsWith(PLC_DIRECTORY_URL)) return (overrides.plc ?? (() => json(didDoc)))();
    if (request.url.startsWith(SLINGSHOT_URL)) {
      // This address differs from the one in didDoc on purpose: the host in a result shows whether
      // the cache or the DID document supplied it.
      return (
        overrides.slingshot ?? (() => json({ did: DID, handle: HANDLE, pds: "https://cached.example.com" }))
      )();
    }
    return undefined;
  };
}

beforeEach(() => {
  // The resolver takes ages from performance.now(), so no test has to wait for a limit in real
  // time.
  vi.useFakeTimers();
  vi.spyOn(console, "debug").mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test("callers at one time share a lookup, and later ones need none", async () => {
  const sent = stubNetwork(answerIdentity());
  const resolver = new IdentityResolver();
  // The first call stores its promise before it waits for anything, so the second finds it under
  // the same handle and joins it.
  expect(await Promise.all([resolver.resolveHandle(HANDLE), resolver.resolveHandle(HANDLE)])).toEqual([
    DID,
    DID,
  ]);
  // The leading "@" is cut off before the map is read, so this spelling finds the entry stored
  // without it.
  expect(await resolver.resolveHandle(`@${HANDLE}`)).toBe(DID);
  expect(sent).toHaveLength(1);
});

test("no such handle is final for 30 seconds, for both kinds of lookup", async () => {
  // HTTP 400 counts as an answer, null, and not as a failure. The fallback therefore stops at the
  // first provider and Slingshot is not asked, which keeps the count at one.
  const sent = stubNetwork(answerIdentity({ resolver: () => json({ error: "InvalidRequest" }, 400) }));
  const resolver = new IdentityResolver();
  expect(await resolver.resolveHandle(HANDLE)).toBeNull();
  // An age of 29,999 ms is still below the limit of 30,000.
  vi.advanceTimersByTime(29_999);
  expect(await resolver.resolveHandle(HANDLE)).toBeNull();
  // Both kinds of lookup read the same not-found times, so the failed handle lookup answers this
  // one without a request.
  expect(await resolver.resolveEndpoint(HANDLE)).toBeNull();
  expect(sent).toHaveLength(1);
  // The age is now exactly 30,000 ms. The comparison is a strict "less than", so the mark no
  // longer holds and is deleted.
  vi.advanceTimersByTime(1);
  await resolver.resolveHandle(HANDLE);
  expect(sent).toHaveLength(2);

  // The lookup just above has set a new not-found mark. Setting the DID by hand must delete it and
  // fill the map, or the handle would stay unknown for another 30 seconds.
  resolver.setDidForHandle(HANDLE, DID);
  expect(await resolver.resolveHandle(HANDLE)).toBe(DID);
});

test("where no public service can be reached, the account's own server is asked", async () => {
  const fail = () => json({}, 503);
  stubNetwork(answerIdentity({ resolver: fail, slingshot: fail }));
  const resolver = new IdentityResolver();
  // With every provider failing, the fallback throws the last failure instead of returning null,
  // so the handle is not marked as missing.
  await expect(resolver.resolveHandle(HANDLE)).rejects.toThrow("503");
  // The list of providers is put together for each lookup, with the own server at its end, so it
  // may be set after the resolver was created.
  resolver.ownServer = { name: "own server", resolve: async () => DID };
  expect(await resolver.resolveHandle(HANDLE)).toBe(DID);
});

test("a resolver in trouble leaves the answer to the next one, and a failure is not remembered", async () => {
  let isSlingshotUp = false;
  stubNetwork(
    answerIdentity({
      resolver: () => json({}, 502),
      slingshot: () => (isSlingshotUp ? json({ did: DID }) : json({}, 500)),
    }),
  );
  const resolver = new IdentityResolver();
  // Of the two failures the later one is thrown: Slingshot's 500 and not the resolver's 502.
  await expect(resolver.resolveHandle(HANDLE)).rejects.toThrow("HTTP 500");
  // A rejected lookup leaves nothing in the maps and removes its in-flight entry, so the next call
  // asks the network again.
  isSlingshotUp = true;
  expect(await resolver.resolveHandle(HANDLE)).toBe(DID);
});

test("a data server's address is asked for again after 300 seconds", async () => {
  const sent = stubNetwork(answerIdentity());
  const resolver = new IdentityResolver();
  const endpoint = { did: DID, pds: "https://cached.example.com" };
  // The handle in the answer is compared without regard to case, so the mini document with the
  // lower-case name is accepted and one request is enough.
  expect(await resolver.resolveEndpoint("Ana.Example.com")).toEqual(endpoint);
  vi.advanceTimersByTime(299_999);
  expect(await resolver.resolveEndpoint("Ana.Example.com")).toEqual(endpoint);
  expect(sent).toHaveLength(1);
  // This brings the age to 300,000 ms, where the entry is no longer younger than its limit.
  vi.advanceTimersByTime(1);
  await resolver.resolveEndpoint("Ana.Example.com");
  expect(sent).toHaveLength(2);
});

test("a mini document of somebody else is passed over", async () => {
  stubNetwork(
    answerIdentity({
      slingshot: () => json({ did: "did:plc:eve", handle: "eve.example.com", pds: "https://eve.example" }),
    }),
  );
  // The mini document names another DID than the one asked for, so it is dropped and the address
  // comes from the DID document.
  expect(await new IdentityResolver().resolveEndpoint(DID)).toEqual({
    did: DID,
    pds: "https://pds.example.com",
  });
});

test("the password goes to the server that the DID document names, whatever a cache says", async () => {
  const resolver = new IdentityResolver();
  stubNetwork(answerIdentity());
  // This fills the resolver's own endpoint cache with the cached address, which the sign-in
  // lookups below must not use.
  expect(await resolver.resolveEndpoint(HANDLE)).toEqual({ did: DID, pds: "https://cached.example.com" });
  expect(await getServiceEndpointForHandle(HANDLE, resolver)).toBe("https://pds.example.com");
  // A handle typed with capitals is also compared in lower case, the form in which the document
  // lists it.
  expect(await getServiceEndpointForHandle("Ana.Example.com", resolver)).toBe("https://pds.example.com");
});

test("signing in asks the outside cache only about accounts that nobody else knows", async () => {
  const resolver = new IdentityResolver();
  // The public resolver knows no such handle, so the document's way ends in null and only then is
  // Slingshot's address taken.
  stubNetwork(answerIdentity({ resolver: () => json({}, 400) }));
  expect(await getServiceEndpointForHandle(HANDLE, resolver)).toBe("https://cached.example.com");

  // Here Slingshot has nothing either. Its failure is caught and becomes null, and the null
  // endpoint becomes the error that is expected.
  const notFound = { resolver: () => json({}, 400), slingshot: () => json({}, 404) };
  stubNetwork(answerIdentity(notFound));
  await expect(getServiceEndpointForHandle(HANDLE, resolver)).rejects.toThrow(HandleNotFoundError);

  // A DID document that names another handle makes the first way throw. As Slingshot has no
  // answer, that error must come through, not a plain "not found".
  const foreignDoc = {
    plc: () => json({ ...didDoc, alsoKnownAs: ["at://eve.example.com"] }),
    slingshot: notFound.slingshot,
  };
  stubNetwork(answerIdentity(foreignDoc));
  await expect(getServiceEndpointForHandle(HANDLE, resolver)).rejects.toThrow("does not reference handle");
});

// The rows fix how an address is built: a PLC DID is percent-encoded into one path segment, and
// %3A in a web DID becomes the colon before a port. Only the host localhost itself gets http, not
// a name that merely begins with it.
test.each([
  ["did:plc:ana", `${PLC_DIRECTORY_URL}/did%3Aplc%3Aana`],
  ["did:web:host.example.com", "https://host.example.com/.well-known/did.json"],
  ["did:web:localhost%3A2583", "http://localhost:2583/.well-known/did.json"],
  ["did:web:localhost.example.com", "https://localhost.example.com/.well-known/did.json"],
])("the document of %s is at %s", async (did, url) => {
  // The same document answers every address, because only the requested address matters here.
  const sent = stubNetwork(() => json(didDoc));
  await resolveDid(did);
  expect(sent[0]?.url).toBe(url);
});

test("documents that are gone, and DIDs of another method", async () => {
  const sent = stubNetwork(() => json({}, 410));
  expect(await resolveDid(DID)).toBeNull();
  await expect(resolveDid("did:key:z6Mk")).rejects.toThrow("Unsupported DID: did:key:z6Mk");
  // The single request belongs to the first call: a DID of an unsupported method is refused before
  // anything is sent.
  expect(sent).toHaveLength(1);
});

test("a server entry may have the document's own DID before its id, but no other one", async () => {
  const findServer = async (id: string) => {
    // The entry has no type, so it has to be found by its id alone.
    stubNetwork(() => json({ ...didDoc, service: [{ id, serviceEndpoint: "https://pds.example.com" }] }));
    return findServiceEndpointInDidDoc(await resolveDid(DID));
  };
  expect(await findServer(`${DID}#atproto_pds`)).toBe("https://pds.example.com");
  expect(await findServer("did:plc:eve#atproto_pds")).toBeUndefined();
});
