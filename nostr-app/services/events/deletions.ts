import type { NostrEvent } from "nostr-tools/core";

const otherTabs = new BroadcastChannel("corvane:deletions");
const listeners = new Set<(event: NostrEvent) => void>();

function tell(event: NostrEvent): void {
  for (const listener of listeners) listener(event);
}
otherTabs.addEventListener("message", ({ data }) => tell(data));

/** Tells this tab and the others of an event that the user has deleted: relays may go on sending it. */
export function announceDeletion(event: NostrEvent): void {
  tell(event);
  otherTabs.postMessage(event);
}

/** Returns what ends the listening. */
export function listenDeletions(listener: (event: NostrEvent) => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
