import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex } from "@noble/hashes/utils.js";
import type { UnsignedEvent } from "nostr-tools/core";
import { givePageItsTurn } from "../util/givePageItsTurn.ts";

/** After so many tries the page gets its turn. */
const TRIES_IN_A_ROW = 1000;

export function countLeadingZeroBits(bytes: Uint8Array): number {
  const first = bytes.findIndex((byte) => byte !== 0);
  const byte = bytes[first];
  return byte === undefined ? bytes.length * 8 : first * 8 + Math.clz32(byte) - 24;
}

/**
 * Changes the given event until its id begins with as many zero bits: it gets a nonce tag, its id, and the date of the
 * second in which that was found, unless its own date is later. Goes on until it has found one.
 */
export async function minePow<T extends UnsignedEvent>(
  event: T,
  difficulty: number,
): Promise<T & { id: string }> {
  const encoder = new TextEncoder();
  const firstDate = event.created_at;
  const nonceTag = ["nonce", "0", String(difficulty)];
  event.tags.push(nonceTag);
  let tries = 0;
  for (;;) {
    for (let count = 0; count < TRIES_IN_A_ROW; count++) {
      const now = Math.max(Math.floor(Date.now() / 1000), firstDate);
      if (event.created_at !== now) {
        event.created_at = now;
        tries = 0;
      }
      nonceTag[1] = String(++tries);
      const { pubkey, created_at, kind, tags, content } = event;
      const hash = sha256(encoder.encode(JSON.stringify([0, pubkey, created_at, kind, tags, content])));
      if (countLeadingZeroBits(hash) >= difficulty) return Object.assign(event, { id: bytesToHex(hash) });
    }
    await givePageItsTurn();
  }
}
