import type { Page } from "playwright-core";

/**
 * The server does what it is told once, and the client hears nothing of it. (When a line is cut, the browser itself sends
 * some requests again.)
 */
export const loseAnswer = (page: Page, method: string, path = ""): Promise<void> =>
  page.evaluate(
    ([lostMethod, lostPath]) => {
      const { fetch } = globalThis;
      globalThis.fetch = async (address, init) => {
        const answer = await fetch(address, init);
        if (init?.method !== lostMethod || !String(address).includes(lostPath)) return answer;
        globalThis.fetch = fetch;
        throw new TypeError("Failed to fetch");
      };
    },
    [method, path] as const,
  );
