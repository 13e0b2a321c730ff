import { BoundedMap } from "./boundedMap.ts";

/** Keeps results by key and lets everybody who asks meanwhile share one running request. */
export class AsyncValueCache<Key, Value> {
  readonly #values: BoundedMap<Key, { value: Value }>;
  readonly #pending = new Map<Key, Promise<Value>>();

  constructor(maxValues: number) {
    this.#values = new BoundedMap(maxValues, { policy: "lru" });
  }

  get size(): number {
    return this.#values.size;
  }

  /** A cached value comes back as it is, so that the caller can draw at once; else the running request. */
  request(key: Key, run: () => Promise<Value>): Value | Promise<Value> {
    const cached = this.#values.get(key);
    if (cached) return cached.value;
    const pending = this.#pending.get(key);
    if (pending) return pending;
    const isCurrent = () => this.#pending.get(key) === operation;
    const operation: Promise<Value> = run().then(
      (value) => {
        if (isCurrent()) {
          this.#pending.delete(key);
          this.#values.delete(key);
          this.#values.set(key, { value });
        }
        return value;
      },
      (error: unknown) => {
        if (isCurrent()) this.#pending.delete(key);
        throw error;
      },
    );
    this.#pending.set(key, operation);
    return operation;
  }

  invalidate(matches: (key: Key) => boolean = () => true): void {
    for (const key of [...this.#values.keys(), ...this.#pending.keys()]) {
      if (matches(key)) this.delete(key);
    }
  }

  peek(key: Key): { value: Value } | null {
    return this.#values.peek(key) ?? null;
  }

  delete(key: Key): void {
    this.#values.delete(key);
    this.#pending.delete(key);
  }
}
