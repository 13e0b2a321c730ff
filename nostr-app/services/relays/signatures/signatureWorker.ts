import { initSignatureVerifier, verifyEvent } from "./signatureVerifier.ts";

/** Checks signatures away from the page's thread: a list of events as JSON texts in, a list of verdicts out. */
self.addEventListener("message", ({ data }: MessageEvent<string[]>) => {
  self.postMessage(data.map((text) => verifyEvent(JSON.parse(text))));
  // After the first events, which must not wait for its load.
  initSignatureVerifier();
});
self.postMessage("ready");
