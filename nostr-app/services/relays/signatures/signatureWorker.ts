import { initSignatureVerifier, verifyEvent } from "./signatureVerifier.ts";

/** So many checks take some milliseconds without the faster verifier. */
const CHECKS_PER_TURN = 4;

let lastBatch = Promise.resolve();

async function checkBatch(texts: string[]): Promise<void> {
  // The first events don't wait for the faster verifier, but it takes over as soon as it is there.
  let isFast = false;
  if (texts.length > 0) {
    void initSignatureVerifier().then(() => {
      isFast = true;
    });
  }
  const verdicts: boolean[] = [];
  for (const [index, text] of texts.entries()) {
    if (!isFast && index % CHECKS_PER_TURN === 0) await new Promise((resolve) => setTimeout(resolve));
    verdicts.push(verifyEvent(JSON.parse(text)));
  }
  self.postMessage(verdicts);
}

/** Checks signatures away from the page's thread: a list of events as JSON texts in, a list of verdicts out. */
self.addEventListener("message", ({ data }: MessageEvent<string[]>) => {
  lastBatch = lastBatch
    .then(() => checkBatch(data))
    // The page hears of errors outside of promises only, and then has others check what is left.
    .catch((error: unknown) => void setTimeout(() => reportError(error)));
});
