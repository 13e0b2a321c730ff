export interface BoundedMapOptions<K, V> {
  maxSize: number;
  /** Called for every value that leaves the map: pushed out, deleted, cleared or replaced by another. */
  onDelete?: (value: V, key: K) => void;
}

/** A map that forgets what was not used for the longest time once it is full. Walking through it uses nothing. */
export class BoundedMap<K, V> implements Map<K, V> {
  /** From the entry that was not used for the longest time to the one used last. */
  readonly #entries = new Map<K, V>();
  readonly #maxSize: number;
  readonly #onDelete: BoundedMapOptions<K, V>["onDelete"];

  constructor({ maxSize, onDelete }: BoundedMapOptions<K, V>) {
    if (!Number.isInteger(maxSize) || maxSize < 1) {
      throw new RangeError("BoundedMap maxSize must be a positive integer");
    }
    this.#maxSize = maxSize;
    this.#onDelete = onDelete;
  }

  get [Symbol.toStringTag](): string {
    return "BoundedMap";
  }

  get size(): number {
    return this.#entries.size;
  }

  has(key: K): boolean {
    return this.#entries.has(key);
  }

  /** An undefined value can be one of the map. */
  #isHeld(key: K, value: V | undefined): value is V {
    return value !== undefined || this.#entries.has(key);
  }

  get(key: K): V | undefined {
    const value = this.#entries.get(key);
    if (!this.#isHeld(key, value)) return undefined;
    this.#entries.delete(key);
    this.#entries.set(key, value);
    return value;
  }

  set(key: K, value: V): this {
    const held = this.#entries.get(key);
    if (this.#isHeld(key, held) && Object.is(held, value)) this.#entries.delete(key);
    else this.delete(key);
    if (this.#entries.size >= this.#maxSize) {
      for (const leastUsed of this.#entries.keys()) {
        this.delete(leastUsed);
        break;
      }
    }
    this.#entries.set(key, value);
    return this;
  }

  delete(key: K): boolean {
    const value = this.#entries.get(key);
    if (!this.#isHeld(key, value)) return false;
    this.#entries.delete(key);
    this.#onDelete?.(value, key);
    return true;
  }

  clear(): void {
    for (const key of this.keys()) this.delete(key);
  }

  // All ways to walk use a copy: an entry that is read on the way moves to the end, and would come again.
  entries(): MapIterator<[K, V]> {
    return new Map(this.#entries).entries();
  }

  keys(): MapIterator<K> {
    return new Set(this.#entries.keys()).keys();
  }

  values(): MapIterator<V> {
    return new Map(this.#entries).values();
  }

  [Symbol.iterator](): MapIterator<[K, V]> {
    return this.entries();
  }

  forEach(callback: (value: V, key: K, map: Map<K, V>) => void, receiver?: unknown): void {
    for (const [key, value] of this) callback.call(receiver, value, key, this);
  }
}
