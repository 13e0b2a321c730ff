import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type DPoPKeypair, DPoPKeyStore, loadOrGenerateDPoPKeypair } from "./dpopKeys.ts";
import { DPoPRequests } from "./dpopRequests.ts";

const ECDSA_P256 = { name: "ECDSA", namedCurve: "P-256" };

beforeEach(() => {
  localStorage.clear();
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => vi.restoreAllMocks());

async function readKeyOfProof(keypair: DPoPKeypair): Promise<JsonWebKey> {
  const proof = await new DPoPRequests(keypair).createProof("GET", "https://pds.example.com/xrpc/x");
  return JSON.parse(atob(proof.split(".")[0] ?? "")).jwk;
}

test("the pair lives on from page to page, and nobody can take the private key out", async () => {
  const keypair = await loadOrGenerateDPoPKeypair();
  const next = await loadOrGenerateDPoPKeypair();
  expect(next.publicJwk).toEqual(keypair.publicJwk);
  expect(await readKeyOfProof(next)).toMatchObject({ kty: "EC", crv: "P-256", x: keypair.publicJwk.x });
  await expect(crypto.subtle.exportKey("jwk", next.privateKey)).rejects.toThrow();
});

test("a pair from older versions moves into the key database and can't be read any more", async () => {
  const pair = await crypto.subtle.generateKey(ECDSA_P256, true, ["sign", "verify"]);
  const pubkey = await crypto.subtle.exportKey("jwk", pair.publicKey);
  const privkey = await crypto.subtle.exportKey("jwk", pair.privateKey);
  localStorage.setItem("dpop_keypair", JSON.stringify({ privkey, pubkey }));
  await loadOrGenerateDPoPKeypair();
  expect(localStorage.getItem("dpop_keypair")).toBeNull();
  const stored = await new DPoPKeyStore().get();
  expect(stored?.publicJwk).toEqual(pubkey);
  expect(stored?.privateKey.extractable).toBe(false);
});

test("one failed read does not cost the accounts their key", async () => {
  const stored = await loadOrGenerateDPoPKeypair();
  const put = vi.fn();
  const stores = [
    { get: () => Promise.reject(new Error("busy")), put },
    { get: async () => stored, put },
  ];
  expect(await loadOrGenerateDPoPKeypair(() => stores.shift()!)).toBe(stored);
  expect(put).not.toHaveBeenCalled();
});

test("a pair made because the database is out of reach is known as a stand-in", async () => {
  const fail = () => Promise.reject(new Error("blocked"));
  expect((await loadOrGenerateDPoPKeypair(() => ({ get: fail, put: fail }))).isStandIn).toBe(true);
  expect(
    (await loadOrGenerateDPoPKeypair(() => ({ get: async () => undefined, put: fail }))).isStandIn,
  ).toBeFalsy();
});

test("two tabs that open at once on a first visit end up with the same pair", async () => {
  let stored: DPoPKeypair | undefined;
  const openStore = () => ({
    get: async () => stored,
    put: async (keypair: DPoPKeypair) => {
      stored = keypair;
    },
  });
  const [first, second] = await Promise.all([
    loadOrGenerateDPoPKeypair(openStore),
    loadOrGenerateDPoPKeypair(openStore),
  ]);
  expect(second.publicJwk).toEqual(first.publicJwk);
  expect(stored?.publicJwk).toEqual(first.publicJwk);
});
