/** Between them the first notes and lists are soon checked. */
const PREPARED_COUNT = 2;

const create = (): Worker =>
  new Worker(new URL("./signatureWorker.ts", import.meta.url), { type: "module", name: "signatures" });

const prepared = new Set<Worker>();

/** Starts workers before there is anything to check: the first notes of a page wait for them. */
export function prepareSignatureWorkers(): void {
  try {
    for (let count = 0; count < PREPARED_COUNT; count++) {
      const worker = create();
      prepared.add(worker);
      worker.addEventListener("error", () => prepared.delete(worker));
    }
  } catch {
    // Who needs them sees to it.
  }
}

export const countPreparedWorkers = (): number => prepared.size;

export function startSignatureWorker(): Worker {
  const [worker = create()] = prepared;
  prepared.delete(worker);
  return worker;
}
