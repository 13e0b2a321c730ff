import type { NostrEvent } from "nostr-tools/core";
import { Zap } from "nostr-tools/kinds";
import { eventServices } from "../../services/events/eventServices.ts";
import { useLookup } from "./useLookup.ts";

/** Whether a zap receipt speaks of money that was paid; null until that is known. Other events are always true. */
export function useZapReceiptValidity(event: NostrEvent): boolean | null {
  const isReceipt = event.kind === Zap;
  const { value } = useLookup(isReceipt ? event.id : undefined, () =>
    eventServices.validateZapReceipt(event).catch(() => false),
  );
  return isReceipt ? (value ?? null) : true;
}
