import type { NostrEvent } from "nostr-tools/core";
import type { UnwrappedGiftWrap } from "./unwrapGiftWrap.ts";

/** Gift wraps for a worker, with the keys to try. It tells what is in each as soon as it knows, in their order. */
export interface WrapWork {
  giftWraps: NostrEvent[];
  privkeys: Uint8Array[];
}

export type WrapAnswer = (UnwrappedGiftWrap | null)[];
