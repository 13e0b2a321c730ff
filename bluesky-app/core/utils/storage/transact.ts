import { waitUntilBack } from "../waiting/untilBack.ts";

/** Safari keeps the transactions of a page that was left open, and all other pages wait for them, for ever. */
const running = new Set<IDBTransaction>();
const cutOff = new WeakSet<IDBTransaction>();

function endAll(): void {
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
    await waitUntilBack();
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
