/** Runs the newest request only: an older one that ends later is dropped. */
export class LatestRun {
  #current = 0;
  #isClosed = false;

  /**
   * Resolves to `undefined` when a newer run has begun meanwhile or the owner has closed, also when `work` failed.
   * `work` can ask whether it is still the newest before it goes on.
   */
  async run<T>(work: (isNewest: () => boolean) => Promise<T>): Promise<T | undefined> {
    if (this.#isClosed) return undefined;
    const mine = ++this.#current;
    const isNewest = () => mine === this.#current;
    try {
      const result = await work(isNewest);
      return isNewest() ? result : undefined;
    } catch (error) {
      if (isNewest()) throw error;
      return undefined;
    }
  }

  /** For an owner that goes away: nothing that is still under way counts any more, and nothing new begins. */
  close(): void {
    this.#isClosed = true;
    this.#current++;
  }
}
