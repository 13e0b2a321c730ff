/** Runs the newest request only: an older one that ends later is dropped. */
export class LatestRun {
  #current = 0;
  #isClosed = false;

  /**
   * Resolves to `undefined` when a newer run has begun meanwhile or the owner has closed, also when `work` failed.
   */
  async run<T>(work: () => Promise<T>): Promise<T | undefined> {
    if (this.#isClosed) return undefined;
    const mine = ++this.#current;
    try {
      const result = await work();
      return mine === this.#current ? result : undefined;
    } catch (error) {
      if (mine === this.#current) throw error;
      return undefined;
    }
  }

  /** For an owner that goes away: nothing that is still under way counts any more, and nothing new begins. */
  close(): void {
    this.#isClosed = true;
    this.#current++;
  }
}
