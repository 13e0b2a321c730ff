import type { NostrEvent } from "nostr-tools/core";
import { Zap } from "nostr-tools/kinds";
import { readText } from "../util/readText.ts";
import { getFirstTagValue } from "./tags.ts";
import { isValidPubkey } from "./userIds.ts";

function readRequestAuthor(description: string | undefined): string | undefined {
  try {
    return readText(JSON.parse(description ?? ""), "pubkey");
  } catch {
    return undefined;
  }
}

/** Who stands behind an event: for a zap receipt, which a wallet signs, the one who sent the money. */
export function getEventAuthor(event: Pick<NostrEvent, "kind" | "pubkey" | "tags">): string {
  if (event.kind !== Zap) return event.pubkey;
  const sender = getFirstTagValue(event, "P");
  if (sender && isValidPubkey(sender)) return sender;
  const requestAuthor = readRequestAuthor(getFirstTagValue(event, "description"));
  return requestAuthor && isValidPubkey(requestAuthor) ? requestAuthor : event.pubkey;
}
