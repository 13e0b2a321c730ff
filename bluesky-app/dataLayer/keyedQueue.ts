/**
 * Runs the tasks of one key one after another, whatever the outcome of the one before. Tasks of different
 * keys don't wait for each other.
 */
export class KeyedQueue {
  readonly #last = new Map<string, Promise<unknown>>();
  /** The newest task about each subject. */
  readonly #newest = new Map<string, object>();

  /** Whether a task of this key runs or waits. */
  isBusy(key: string): boolean {
    return this.#last.has(key);
  }

  /**
   * The first task of a key starts at once. Each is told whether a newer one about the same subject waits behind it
   * by now.
   */
  run<T>(key: string, task: (isOutdated: boolean) => Promise<T>, subject = key): Promise<T> {
    const turn = {};
    this.#newest.set(subject, turn);
    const start = () => task(this.#newest.get(subject) !== turn);
    const previous = this.#last.get(key);
    const run = previous ? previous.then(start, start) : start();
    this.#last.set(key, run);
    const forget = () => {
      if (this.#last.get(key) === run) this.#last.delete(key);
      if (this.#newest.get(subject) === turn) this.#newest.delete(subject);
    };
    run.then(forget, forget);
    return run;
  }
}
