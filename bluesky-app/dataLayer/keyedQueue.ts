/**
 * Runs the tasks of one key one after another, whatever the outcome of the one before. Tasks of different
 * keys don't wait for each other.
 */
export class KeyedQueue {
  readonly #last = new Map<string, Promise<unknown>>();

  /** The first task of a key starts at once. */
  run<T>(key: string, task: () => Promise<T>): Promise<T> {
    const previous = this.#last.get(key);
    const run = previous ? previous.then(task, task) : task();
    this.#last.set(key, run);
    const forget = () => {
      if (this.#last.get(key) === run) this.#last.delete(key);
    };
    run.then(forget, forget);
    return run;
  }
}
