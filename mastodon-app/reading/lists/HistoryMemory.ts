const MAX_ENTRIES = 10;

/** What pages want to find again when Back or Forward returns to them, by the key of the history entry. */
export class HistoryMemory<Kept> {
  readonly #kept = new Map<string, Kept>();

  get(key: string): Kept | undefined {
    return this.#kept.get(key);
  }

  set(key: string, value: Kept): void {
    this.#kept.delete(key);
    this.#kept.set(key, value);
    const [oldest] = this.#kept.keys();
    if (this.#kept.size > MAX_ENTRIES && oldest !== undefined) this.#kept.delete(oldest);
  }
}
