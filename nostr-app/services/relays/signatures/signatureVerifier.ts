import { type NostrEvent, validateEvent } from "nostr-tools/core";
import { verifyEvent as verifyInScript } from "nostr-tools/pure";
import { setNostrWasm, verifyEvent as verifyCompiled } from "nostr-tools/wasm";

let isCompiledReady = false;
let loading: Promise<boolean> | undefined;

async function installCompiled(): Promise<boolean> {
  try {
    const { initNostrWasm } = await import("nostr-wasm/gzipped");
    setNostrWasm(await initNostrWasm());
    isCompiledReady = true;
  } catch (error) {
    console.warn("[nostr-verifier] WASM initialization failed; using pure JS", error);
  }
  return isCompiledReady;
}

/** Makes `verifyEvent` some five times as fast. Says whether that worked; it is tried once. */
export function initSignatureVerifier(): Promise<boolean> {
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
  return isCompiledReady ? verifyCompiled(event) : verifyInScript(event);
}
