import type { UseStore } from "idb-keyval";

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
    addEventListener("pageshow", goOn, { once: true });
  });
  for (const transaction of running) {
    try {
      transaction.abort();
      cutOff.add(transaction);
    } catch {
      // It is being committed, which needs no page.
    }
  }
  running.clear();
}
globalThis.window?.addEventListener("pagehide", endAll);

/** From its last moment on, until its user comes back. */
export const isPageLeft = (): boolean => comingBack !== undefined;

/** The same store. What is cut off because the page is left is done again when its user comes back. */
export function endWithPage(store: UseStore): UseStore {
  return async (mode, work) => {
    for (;;) {
      let transaction: IDBTransaction | undefined;
      const isCutOff = () => transaction !== undefined && cutOff.has(transaction);
      try {
        const result = await store(mode, (objects) => {
          transaction = objects.transaction;
          running.add(transaction);
          return work(objects);
        });
        if (!isCutOff()) return result;
      } catch (error) {
        if (!isCutOff()) throw error;
      } finally {
        if (transaction) running.delete(transaction);
      }
      await comingBack;
    }
  };
}
