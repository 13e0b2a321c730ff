const MAX_ENTRIES = 10;

/** What pages want to find again when Back or Forward returns to them, by the key that `useHistoryKey` gives. */
export class HistoryMemory<Kept> {
  readonly #kept = new Map<string, Kept>();

  get(key: string | undefined): Kept | undefined {
    return key === undefined ? undefined : this.#kept.get(key);
  }

  set(key: string | undefined, value: Kept): void {
    if (key === undefined) return;
    this.#kept.delete(key);
    this.#kept.set(key, value);
    const [oldest] = this.#kept.keys();
    if (this.#kept.size > MAX_ENTRIES && oldest !== undefined) this.#kept.delete(oldest);
  }
}
