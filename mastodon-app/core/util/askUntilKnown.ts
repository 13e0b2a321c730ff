import { listenOnline } from "./listenOnline.ts";

/**
 * Asks at once, and whenever the network comes back, until there is an answer. For what a page can do without for a while.
 * Gives a function that ends it.
 */
export function askUntilKnown(ask: () => PromiseLike<unknown>): () => void {
  let isWanted = true;
  let stopListening = () => {};
  async function attempt() {
    stopListening();
    try {
      await ask();
    } catch {
      if (isWanted) stopListening = listenOnline(attempt);
    }
  }
  void attempt();
  return () => {
    isWanted = false;
    stopListening();
  };
}
