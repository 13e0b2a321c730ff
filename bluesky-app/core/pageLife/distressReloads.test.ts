import { afterEach, beforeEach, expect, test, vi } from "vitest";

const MINUTE = 60_000;

function createStore() {
  const values = new Map<string, string>();
  return {
    getItem: (key: string) => values.get(key) ?? null,
    setItem: (key: string, value: string) => void values.set(key, value),
  };
}

class Navigation {
  readonly type: string;
  constructor(type: string) {
    this.type = type;
  }
}

/** Each page has the module anew; what it stores stays. */
async function openPage(type = "reload", { loadsForMs = 0 } = {}) {
  vi.resetModules();
  vi.stubGlobal("PerformanceNavigationTiming", Navigation);
  vi.stubGlobal("performance", { now: () => loadsForMs, getEntriesByType: () => [new Navigation(type)] });
  vi.setSystemTime(Date.now() + loadsForMs);
  const page = await import("./distressReloads.ts");
  page.countStart();
  return page;
}

/** A page that plugins come to, and on which somebody then stays so long. */
async function useFor(stayMs: number, type?: string, options?: { loadsForMs: number }): Promise<void> {
  const page = await openPage(type, options);
  page.notePluginsOnPage();
  vi.setSystemTime(Date.now() + stayMs);
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ["Date"] });
  vi.stubGlobal("sessionStorage", createStore());
  vi.stubGlobal("localStorage", createStore());
  vi.stubGlobal("navigator", {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test.each<[string, () => Promise<void>, boolean]>([
  ["three reloads, each soon after plugins came", () => useFor(2000), true],
  ["three that take a minute each to arrive", () => useFor(2000, "reload", { loadsForMs: MINUTE }), true],
  ["three after some reading", () => useFor(MINUTE), false],
  ["three arrivals by a link", () => useFor(2000, "navigate"), false],
  [
    "three before plugins came",
    async () => {
      await openPage();
    },
    false,
  ],
  [
    "three of the client's own",
    async () => {
      const page = await openPage();
      page.notePluginsOnPage();
      page.leaveUncounted();
    },
    false,
  ],
])("%s: without plugins is %s", async (_name, use, expected) => {
  for (let round = 0; round < 3; round++) await use();
  const page = await openPage();
  expect(page.takeDistress()).toBe(expected);
  expect(page.takeDistress()).toBe(false);
});

test("impatient reloads while the page is still on its way don't end the row", async () => {
  for (let round = 0; round < 3; round++) {
    await useFor(2000);
    await openPage();
    vi.setSystemTime(Date.now() + MINUTE);
  }
  expect((await openPage()).takeDistress()).toBe(true);
});

test("an installed client counts every start", async () => {
  vi.stubGlobal("navigator", { standalone: true });
  for (let round = 0; round < 3; round++) {
    await useFor(2000, "navigate");
    vi.stubGlobal("sessionStorage", createStore());
  }
  expect((await openPage("navigate")).takeDistress()).toBe(true);
});
