import { answerTo } from "./answerTo.ts";
import { waitUntilBack } from "./leftPage.ts";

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

/** Lets the transaction end when the page is left. The answer tells whether that has happened. */
function endWithPage(transaction: IDBTransaction): () => boolean {
  running.add(transaction);
  for (const end of ["complete", "abort"]) {
    transaction.addEventListener(end, () => running.delete(transaction));
  }
  return () => cutOff.has(transaction);
}

/** The result of `work`. If the page is left meanwhile, it is done again from the start when its user comes back. */
export async function transact<T>(
  begin: () => Promise<IDBTransaction>,
  work: (transaction: IDBTransaction) => Promise<T>,
): Promise<T> {
  for (;;) {
    await waitUntilBack();
    const transaction = await begin();
    const isCutOff = endWithPage(transaction);
    try {
      const result = await work(transaction);
      if (!isCutOff()) return result;
    } catch (error) {
      if (!isCutOff()) throw error;
    }
  }
}

/** `upgrade` may await requests of its own transaction only. It, too, begins again when the page is left meanwhile. */
export async function openDatabase(
  name: string,
  version: number,
  upgrade: (transaction: IDBTransaction, oldVersion: number) => Promise<void>,
): Promise<IDBDatabase> {
  let isCutOff = () => false;
  const request = indexedDB.open(name, version);
  request.onupgradeneeded = async ({ oldVersion }) => {
    const { transaction } = request;
    if (!transaction) return;
    isCutOff = endWithPage(transaction);
    try {
      await upgrade(transaction, oldVersion);
    } catch (error) {
      if (isCutOff()) return;
      console.error("[database] the upgrade failed:", error);
      transaction.abort();
    }
  };
  try {
    return await answerTo(request);
  } catch (error) {
    if (!isCutOff()) throw error;
    await waitUntilBack();
    return openDatabase(name, version, upgrade);
  }
}
