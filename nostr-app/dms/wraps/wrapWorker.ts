/*
 * Opens gift wraps outside the page's thread. It posts an answer after each wrap, which restarts
 * the time limit in askWorker.
 */
import { initSignatureVerifier } from "../../services/relays/signatures/signatureVerifier.ts";
import { unwrapGiftWrapWithKeys } from "./unwrapGiftWrap.ts";
import type { WrapAnswer, WrapWork } from "./wrapWork.ts";

self.addEventListener("message", async ({ data }: MessageEvent<WrapWork>) => {
  // Must be done before the loop, because unwrapping verifies seals synchronously.
  await initSignatureVerifier();
  for (const wrap of data.giftWraps) {
    const answer: WrapAnswer = [unwrapGiftWrapWithKeys(wrap, data.privkeys)];
    self.postMessage(answer);
  }
});
