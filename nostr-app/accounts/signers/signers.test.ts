/*
 * Tries the signers that need no relay: one with a private key, one with only a public key, and
 * one that passes requests to a browser extension. Two new key pairs are shared by the tests, and
 * the extension is a stub in the global nostr. Timers and globals are put back after each test.
 */
import { npubEncode, nsecEncode } from "nostr-tools/nip19";
import { generateSecretKey, getPublicKey, verifyEvent } from "nostr-tools/pure";
import { afterEach, expect, test, vi } from "vitest";
import { Nip07Signer, type SignerExtension } from "./Nip07Signer.ts";
import { NpubSigner } from "./NpubSigner.ts";
import { NsecSigner } from "./NsecSigner.ts";

const [key, peerKey] = [generateSecretKey(), generateSecretKey()];
const [pubkey, peer] = [getPublicKey(key), getPublicKey(peerKey)];
const DRAFT = { kind: 1, content: "hi", tags: [["t", "x"]], created_at: 5 };

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("a private key signs and encrypts, and only the other one reads it", async () => {
  const [signer, peerSigner] = [new NsecSigner(), new NsecSigner()];
  await expect(signer.signEvent(DRAFT)).rejects.toThrow("Not logged in");
  expect([signer.login(nsecEncode(key)), peerSigner.login(peerKey)]).toEqual([pubkey, peer]);
  const event = await signer.signEvent(DRAFT);
  expect(event).toMatchObject({ ...DRAFT, pubkey });
  expect(verifyEvent(event)).toBe(true);
  // Each side combines its own private key with the other's public one, and both arrive at the
  // same shared key.
  expect(await peerSigner.nip44Decrypt(pubkey, await signer.nip44Encrypt(peer, "secret"))).toBe("secret");
  expect(await peerSigner.nip04Decrypt(pubkey, await signer.nip04Encrypt(peer, "secret"))).toBe("secret");
});

test("a mistyped key is refused without repeating it", () => {
  // Two changed characters at the end break the checksum.
  const mistyped = `${nsecEncode(key).slice(0, -2)}qq`;
  // A valid npub is refused as well, as it is a key of the wrong kind.
  for (const text of [mistyped, npubEncode(pubkey), "nsec1", "x"]) {
    expect(() => new NsecSigner().login(text)).toThrow(/^invalid nsec$/);
  }
  // Somebody may paste a private key here by mistake, so the anchored pattern leaves no room for
  // it in the message.
  for (const text of [mistyped, nsecEncode(key)]) {
    expect(() => new NpubSigner().login(text)).toThrow(/^invalid npub$/);
  }
});

test("who only looks can't sign", async () => {
  const signer = new NpubSigner();
  expect(signer.login(npubEncode(pubkey))).toBe(pubkey);
  expect(await signer.getPublicKey()).toBe(pubkey);
  await expect(signer.signEvent()).rejects.toThrow("Not logged in");
});

function createExtension(): SignerExtension {
  return {
    getPublicKey: vi.fn(async () => pubkey),
    signEvent: async (draft) => ({ ...draft, id: "", sig: "", pubkey }),
    nip44: { encrypt: async (_, text) => `${text}!` },
  };
}

test("an extension may come late, and need not know every encryption", async () => {
  vi.useFakeTimers();
  const signer = new Nip07Signer();
  await expect(signer.getPublicKey()).rejects.toThrow("Should call init() first");
  const starting = signer.init();
  // Nothing is found for two seconds, and init has to go on looking. Once the extension is there,
  // 100 milliseconds are enough to notice it.
  await vi.advanceTimersByTimeAsync(2000);
  const extension = createExtension();
  vi.stubGlobal("nostr", extension);
  await vi.advanceTimersByTimeAsync(100);
  await starting;
  expect([await signer.getPublicKey(), await signer.getPublicKey()]).toEqual([pubkey, pubkey]);
  // The second reading comes from the signer's memory, so the extension is asked only once.
  expect(extension.getPublicKey).toHaveBeenCalledOnce();
  expect(await signer.nip44Encrypt(peer, "hi")).toBe("hi!");
  await expect(signer.nip44Decrypt(peer, "hi")).rejects.toThrow(
    "The extension you are using does not support nip44 decryption",
  );
  await expect(signer.nip04Encrypt(peer, "hi")).rejects.toThrow("does not support nip04 encryption");
});

test("a missing extension is given up after five seconds", async () => {
  vi.useFakeTimers();
  // The handler is attached before the time moves on, or the rejection would count as unhandled.
  const failure = new Nip07Signer().init().catch((error: Error) => error.message);
  await vi.advanceTimersByTimeAsync(5000);
  expect(await failure).toMatch(/^You need to install a nostr signer extension/);
});
