import { type NostrEvent, validateEvent } from "nostr-tools/core";
import { verifyEvent as verifyInScript } from "nostr-tools/pure";
import type { Nostr } from "nostr-wasm";

const RETRY_AFTER_MS = 30_000;

let compiled: Nostr | undefined;
let loading: Promise<boolean> | undefined;
let failedAtMs: number | undefined;
let failureCount = 0;
/** Chromium remembers under its address that a file could not be fetched. The failure names it. */
let failedAddress: string | undefined;

function importCompiled(): Promise<typeof import("nostr-wasm/gzipped")> {
  if (!failedAddress) return import("nostr-wasm/gzipped");
  return import(/* @vite-ignore */ `${failedAddress}?${failureCount}`);
}

async function installCompiled(): Promise<boolean> {
  try {
    const { initNostrWasm } = await importCompiled();
    compiled = await initNostrWasm();
  } catch (error) {
    failedAtMs = Date.now();
    failureCount += 1;
    failedAddress = /https?:\/\/[^\s?]+/.exec(String(error))?.[0];
    console.warn("[nostr-verifier] WASM initialization failed; using pure JS", error);
  }
  return compiled !== undefined;
}

/** Makes `verifyEvent` some five times as fast. Says whether that worked; if not, a later call tries it again. */
export function initSignatureVerifier(): Promise<boolean> {
  if (failedAtMs !== undefined && Math.abs(Date.now() - failedAtMs) >= RETRY_AFTER_MS) {
    failedAtMs = undefined;
    loading = undefined;
  }
  loading ??= installCompiled();
  return loading;
}

function isHex(value: unknown, length: number): boolean {
  return typeof value === "string" && value.length === length && !/[^0-9a-f]/.test(value);
}

/** Whether this has the form of an event. The compiled verifier takes one without an id for a genuine one. */
export function isEvent(value: unknown): value is NostrEvent {
  if (!validateEvent(value)) return false;
  const { id, sig, kind, created_at }: Partial<NostrEvent> = value;
  return isHex(id, 64) && isHex(sig, 128) && Number.isSafeInteger(created_at) && Number.isSafeInteger(kind);
}

/** Whether this is an event whose id and signature are genuine. */
export function verifyEvent(value: unknown): value is NostrEvent {
  if (!isEvent(value)) return false;
  // The library marks an event that it has checked, and every copy of it keeps the mark, whatever was changed.
  const { id, pubkey, created_at, kind, tags, content, sig } = value;
  const event = { id, pubkey, created_at, kind, tags, content, sig };
  if (!compiled) return verifyInScript(event);
  try {
    compiled.verifyEvent(event);
    return true;
  } catch (error) {
    // It has room for 900 KB: a list of 13,000 people would pass for a forged one.
    return String(error).includes("Out of memory") && verifyInScript(event);
  }
}
