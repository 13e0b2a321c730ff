/**
 * Asks at once, and whenever the network comes back, until there is an answer. For what a page can do without for a while.
 * Gives a function that ends it.
 */
export function askUntilKnown(ask: () => PromiseLike<unknown>): () => void {
  let isWanted = true;
  async function attempt() {
    try {
      await ask();
    } catch {
      if (isWanted) addEventListener("online", attempt, { once: true });
    }
  }
  void attempt();
  return () => {
    isWanted = false;
    removeEventListener("online", attempt);
  };
}
