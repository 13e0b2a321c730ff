import { initSignatureVerifier } from "../../services/relays/signatures/signatureVerifier.ts";
import { unwrapGiftWrapWithKeys } from "./unwrapGiftWrap.ts";
import type { WrapAnswer, WrapWork } from "./wrapWork.ts";

self.addEventListener("message", async ({ data }: MessageEvent<WrapWork>) => {
  await initSignatureVerifier();
  const answer: WrapAnswer = data.giftWraps.map((wrap) => unwrapGiftWrapWithKeys(wrap, data.privkeys));
  self.postMessage(answer);
});
