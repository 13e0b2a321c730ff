import type { NostrEvent } from "nostr-tools/core";
import { findZapRequest } from "./zapRequest.ts";

/**
 * Who stands behind an event: for a zap receipt, which a wallet signs, the one who sent the money, if that is proven.
 */
export const getEventAuthor = (event: Pick<NostrEvent, "kind" | "pubkey" | "tags">): string =>
  findZapRequest(event)?.pubkey ?? event.pubkey;
