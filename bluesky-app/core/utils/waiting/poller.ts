import { wait } from "./waiting.ts";

/** Calls a function again and again, an interval after each end; it never runs twice at a time. */
export class Poller {
  fn: () => unknown;
  intervalMs: number;
  #controller: AbortController | null = null;
  #call: Promise<void> | null = null;

  constructor(fn: () => unknown, intervalMs: number) {
    this.fn = fn;
    this.intervalMs = intervalMs;
  }

  get isRunning(): boolean {
    return this.#controller !== null;
  }

  start(): void {
    if (this.#controller) return;
    this.#controller = new AbortController();
    void this.#loop(this.#controller.signal);
  }

  stop(): void {
    this.#controller?.abort();
    this.#controller = null;
  }

  restart(): void {
    this.stop();
    this.start();
  }

  async #loop(signal: AbortSignal): Promise<void> {
    while (!signal.aborted) {
      this.#call ??= this.#poll().finally(() => {
        this.#call = null;
      });
      await this.#call;
      try {
        await wait(this.intervalMs, { signal });
      } catch {
        return;
      }
    }
  }

  async #poll(): Promise<void> {
    try {
      await this.fn();
    } catch (error) {
      console.error(error);
    }
  }
}
