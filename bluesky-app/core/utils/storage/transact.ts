/**
 * Whoever leaves a page may come back to it, so browsers keep it for a while, frozen. Safari keeps its transactions open
 * as well, and all other pages wait for them, for ever. That's why they end when the page is left.
 */
const running = new Set<IDBTransaction>();
const cutOff = new WeakSet<IDBTransaction>();
let comingBack: Promise<void> | undefined;

function endAll(): void {
  comingBack ??= new Promise((resolve) => {
    const goOn = () => {
      comingBack = undefined;
      resolve();
    };
    window.addEventListener("pageshow", goOn, { once: true });
  });
  for (const transaction of running) {
    try {
      transaction.abort();
      cutOff.add(transaction);
    } catch {
      // It has just ended.
    }
  }
  running.clear();
}
globalThis.window?.addEventListener("pagehide", endAll);

/** The result of `work`. If the page is left meanwhile, it is done again from the start when its user comes back. */
export async function transact<Result>(
  begin: () => Promise<IDBTransaction>,
  work: (transaction: IDBTransaction) => Promise<Result>,
): Promise<Result> {
  for (;;) {
    await comingBack;
    const transaction = await begin();
    running.add(transaction);
    try {
      const result = await work(transaction);
      if (!cutOff.has(transaction)) return result;
    } catch (error) {
      if (!cutOff.has(transaction)) throw error;
    } finally {
      running.delete(transaction);
    }
  }
}
