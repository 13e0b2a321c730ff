import { sha256 } from "@noble/hashes/sha2.js";
import type { Event, EventTemplate } from "nostr-tools/core";
import { getEventHash } from "nostr-tools/pure";
import { finalizeEvent, getPublicKey, setNostrWasm } from "nostr-tools/wasm";
import { initNostrWasm } from "nostr-wasm";

// Five times as fast as plain JavaScript; whoever imports from here can sign at once.
setNostrWasm(await initNostrWasm());

export { finalizeEvent, generateSecretKey, getPublicKey, verifyEvent } from "nostr-tools/wasm";

const keys = new Map<string, Uint8Array>();
const pubkeys = new WeakMap<Uint8Array, string>();

/** The same key for the same name, at every start. */
export function createKey(name: string): Uint8Array {
  const key = keys.get(name) ?? sha256(new TextEncoder().encode(`corvane practice ${name}`));
  keys.set(name, key);
  return key;
}

function getKnownPubkey(key: Uint8Array): string {
  const pubkey = pubkeys.get(key) ?? getPublicKey(key);
  pubkeys.set(key, pubkey);
  return pubkey;
}

/** An event that gets its signature when somebody first reads it, so that thousands are there at once. */
export function signWhenRead(template: EventTemplate, key: Uint8Array): Event {
  const unsigned = { ...template, pubkey: getKnownPubkey(key) };
  let signature: string | undefined;
  return {
    ...unsigned,
    id: getEventHash(unsigned),
    get sig() {
      signature ??= finalizeEvent({ ...template }, key).sig;
      return signature;
    },
  };
}
