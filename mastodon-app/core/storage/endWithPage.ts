import type { UseStore } from "idb-keyval";
import { waitUntilBack } from "../util/leftPage.ts";

/**
 * Whoever leaves a page may come back to it, so browsers keep it for a while, frozen. Safari keeps its transactions open
 * as well, and all other pages wait for them, for ever. That's why they end when the page is left.
 */
const running = new Set<IDBTransaction>();
const cutOff = new WeakSet<IDBTransaction>();

function endAll(): void {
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
      await waitUntilBack();
    }
  };
}
