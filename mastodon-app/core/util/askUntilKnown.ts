/** Devices often say that the network is back a moment before it is. */
const SETTLING_MS = 3000;

/**
 * Asks at once, and whenever the network comes back, until there is an answer. For what a page can do without for a while.
 * Gives a function that ends it.
 */
export function askUntilKnown(ask: () => PromiseLike<unknown>): () => void {
  let isWanted = true;
  let timer: ReturnType<typeof setTimeout> | undefined;
  async function attempt(networkIsBack?: Event) {
    clearTimeout(timer);
    removeEventListener("online", attempt);
    try {
      await ask();
    } catch {
      if (!isWanted) return;
      addEventListener("online", attempt);
      if (networkIsBack) timer = setTimeout(attempt, SETTLING_MS);
    }
  }
  void attempt();
  return () => {
    isWanted = false;
    clearTimeout(timer);
    removeEventListener("online", attempt);
  };
}
