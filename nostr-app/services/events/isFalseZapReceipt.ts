import type { NostrEvent } from "nostr-tools/core";
import { Zap } from "nostr-tools/kinds";
import { eventServices } from "./eventServices.ts";

/** Anybody can write a zap receipt; false ones speak of money that was never paid. */
export async function isFalseZapReceipt(event: NostrEvent): Promise<boolean> {
  return event.kind === Zap && !(await eventServices.validateZapReceipt(event));
}
