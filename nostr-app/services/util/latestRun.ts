/** Runs the newest request only: an older one that ends later, or fails later, is dropped. */
export class LatestRun {
  #current = 0;

  /** Resolves to `undefined` when a newer run has begun meanwhile. */
  async run<T>(work: () => Promise<T>): Promise<T | undefined> {
    const mine = ++this.#current;
    try {
      const result = await work();
      return mine === this.#current ? result : undefined;
    } catch (error) {
      if (mine === this.#current) throw error;
      return undefined;
    }
  }
}
