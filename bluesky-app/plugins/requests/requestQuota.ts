import { wait } from "../../core/utils.ts";

/** Servers refuse an account that asks some 3,000 times in five minutes, and with it whatever the user does next. */
const WINDOW_MS = 300_000;
const MOST_REQUESTS = 1500;

interface Window {
  endMs: number;
  count: number;
}

/** What each plugin has lately asked of the account's server. */
export class RequestQuota {
  readonly #windows = new Map<string, Window>();

  #getWindow(pluginId: string): Window {
    const now = performance.now();
    let window = this.#windows.get(pluginId);
    if (!window || now >= window.endMs) {
      window = { endMs: now + WINDOW_MS, count: 0 };
      this.#windows.set(pluginId, window);
    }
    return window;
  }

  isUsedUp(pluginId: string): boolean {
    return this.#getWindow(pluginId).count >= MOST_REQUESTS;
  }

  /** Gives the answer back. One that is there at once was known, and costs nothing. */
  count<Answer>(pluginId: string, answer: Promise<Answer>): Promise<Answer> {
    const window = this.#getWindow(pluginId);
    window.count++;
    if (window.count === MOST_REQUESTS)
      console.warn(`[plugins] "${pluginId}" has asked the server too often`);
    const settled = answer.then(
      () => true,
      () => true,
    );
    void Promise.race([settled, wait(0)]).then((wasKnown) => {
      if (wasKnown) window.count--;
    });
    return answer;
  }
}
