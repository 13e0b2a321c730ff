import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { fetchNip05Verification, fetchPubkeysFromDomain, verifyNip05 } from "./nip05.ts";

const ALICE = "a".repeat(64);
const BOB = "b".repeat(64);

const fetchPage = vi.fn<typeof fetch>();
beforeEach(() => void vi.stubGlobal("fetch", fetchPage));
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  fetchPage.mockReset();
});

test.each([
  ["alice@example.com", ALICE, true],
  ["alice@example.com", BOB, false],
  ["Alice@example.com", ALICE, false],
  ["constructor@example.com", ALICE, false],
])("%s of %s is verified: %s", async (identifier, pubkey, isVerified) => {
  fetchPage.mockResolvedValue(Response.json({ names: { alice: ALICE } }));
  const [nip05Name, nip05Domain] = identifier.split("@");
  expect(await verifyNip05(identifier, pubkey)).toEqual({ isVerified, nip05Name, nip05Domain });
  expect(String(fetchPage.mock.calls[0]?.[0])).toBe(
    `https://example.com/.well-known/nostr.json?name=${nip05Name}`,
  );
});

test.each([
  "alice",
  "@example.com",
  "alice@host.example/any/file.json?x=",
  "alice@host.example#",
  "alice@a\\b",
  "alice@",
])("nobody is asked about %s", async (identifier) => {
  expect(await verifyNip05(identifier, ALICE)).toMatchObject({ isVerified: false });
  expect(fetchPage).not.toHaveBeenCalled();
});

test("a domain whose letters look like another one's is told apart", async () => {
  fetchPage.mockResolvedValue(Response.json({ names: { tim: ALICE } }));
  const verification = await verifyNip05("tim@\u0430\u0440\u0440\u04cf\u0435.com", ALICE);
  expect(verification).toMatchObject({ isVerified: true, nip05Domain: "xn--80ak6aa92e.com" });
});

test("a name is asked about once", async () => {
  fetchPage.mockResolvedValue(Response.json({ names: { carol: ALICE } }));
  const verify = () => fetchNip05Verification("carol@example.com", ALICE);
  expect(await Promise.all([verify(), verify()])).toMatchObject([{ isVerified: true }, { isVerified: true }]);
  expect(await verify()).toMatchObject({ isVerified: true });
  expect(fetchPage).toHaveBeenCalledOnce();
});

test("a domain names its people, each once", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  fetchPage.mockResolvedValueOnce(
    Response.json({ names: { a: ALICE, b: BOB, c: ALICE, d: "no key", e: 5 } }),
  );
  expect(await fetchPubkeysFromDomain("example.com")).toEqual([ALICE, BOB]);
  fetchPage.mockResolvedValueOnce(new Response("<p>"));
  expect(await fetchPubkeysFromDomain("example.com")).toEqual([]);
});
