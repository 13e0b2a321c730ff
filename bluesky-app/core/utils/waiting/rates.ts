/** Lets a call through when the last one that went through lies at least `delay` ms back; others are dropped. */
export function throttle<Args extends unknown[]>(
  fn: (...args: Args) => void,
  delay = 250,
): (...args: Args) => void {
  return throttleByKey(fn, { delay, getKey: () => null });
}

export function throttleByKey<Args extends unknown[]>(
  fn: (...args: Args) => void,
  {
    delay = 250,
    getKey = (...args: Args) => args[0],
  }: { delay?: number; getKey?: (...args: Args) => unknown } = {},
): (...args: Args) => void {
  const lastCallMs = new Map<unknown, number>();
  return (...args) => {
    const key = getKey(...args);
    const now = performance.now();
    const last = lastCallMs.get(key);
    if (last !== undefined && now - last < delay) return;
    lastCallMs.set(key, now);
    fn(...args);
  };
}

interface Bucket {
  startMs: number;
  total: number;
  tags: Set<unknown> | null;
  wasReported: boolean;
}

/** Counts events by key and reports each key once in a window, when it reaches the limit. */
export class WindowedCounter {
  readonly #windowMs: number;
  readonly #limit: number;
  readonly #buckets = new Map<unknown, Bucket>();

  constructor({ windowMs, limit }: { windowMs: number; limit: number }) {
    this.#windowMs = windowMs;
    this.#limit = limit;
  }

  record(key: unknown, tag: unknown = null): { total: number; distinct: number | null } | null {
    const now = performance.now();
    let bucket = this.#buckets.get(key);
    if (!bucket || now - bucket.startMs > this.#windowMs) {
      bucket = { startMs: now, total: 0, tags: null, wasReported: false };
      this.#buckets.set(key, bucket);
    }
    if (bucket.wasReported) return null;
    bucket.total++;
    if (tag !== null) {
      bucket.tags ??= new Set();
      bucket.tags.add(tag);
    }
    if (bucket.total < this.#limit) return null;
    const report = { total: bucket.total, distinct: bucket.tags?.size ?? null };
    bucket.wasReported = true;
    bucket.tags = null;
    return report;
  }

  clear(): void {
    this.#buckets.clear();
  }
}

/** Gathers the calls of one stretch of synchronous work into a single call of `runBatch`. */
export function batchPerTick<Item, Result>(
  runBatch: (items: Item[]) => (Result | Error)[] | Promise<(Result | Error)[]>,
): (item: Item) => Promise<Result> {
  type Queued = { item: Item; resolve: (result: Result) => void; reject: (error: unknown) => void };
  let queue: Queued[] = [];

  const flush = async () => {
    const batch = queue;
    queue = [];
    try {
      const results: unknown = await runBatch(batch.map(({ item }) => item));
      if (!Array.isArray(results) || results.length !== batch.length) {
        const length = (results as { length?: unknown } | null | undefined)?.length;
        throw new Error(`batchPerTick expected ${batch.length} results, got ${length}`);
      }
      batch.forEach(({ resolve, reject }, position) => {
        const result = results[position];
        if (result instanceof Error) reject(result);
        else resolve(result);
      });
    } catch (error) {
      for (const { reject } of batch) reject(error);
    }
  };

  return (item) =>
    new Promise((resolve, reject) => {
      queue.push({ item, resolve, reject });
      if (queue.length === 1) queueMicrotask(() => void flush());
    });
}
