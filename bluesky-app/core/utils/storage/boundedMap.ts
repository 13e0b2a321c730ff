export interface BoundedMapOptions<Key, Value> {
  onEvict?: (key: Key, value: Value) => void;
  /** What makes an entry young: being inserted, or also being read. */
  policy?: "fifo" | "lru";
}

/** A map that drops its oldest entries beyond a size. */
export class BoundedMap<Key, Value> extends Map<Key, Value> {
  maxSize: number;
  readonly #onEvict: ((key: Key, value: Value) => void) | undefined;
  readonly #policy: "fifo" | "lru";

  constructor(maxSize: number, { onEvict, policy = "fifo" }: BoundedMapOptions<Key, Value> = {}) {
    super();
    this.maxSize = maxSize;
    this.#onEvict = onEvict;
    this.#policy = policy;
  }

  override get(key: Key): Value | undefined {
    if (this.#policy === "fifo" || !this.has(key)) return super.get(key);
    const value = super.get(key) as Value;
    super.delete(key);
    super.set(key, value);
    return value;
  }

  /** Reads without making the entry any younger. */
  peek(key: Key): Value | undefined {
    return super.get(key);
  }

  override set(key: Key, value: Value): this {
    super.set(key, value);
    for (const [oldestKey, oldestValue] of this) {
      if (this.size <= this.maxSize) break;
      this.delete(oldestKey);
      this.#onEvict?.(oldestKey, oldestValue);
    }
    return this;
  }
}
