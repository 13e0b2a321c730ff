import type { BrowserContext, CDPSession, Page } from "playwright-core";
import type { NostrNetwork } from "../../practice/nostr/index.ts";
import { type Bench, type Measure, median } from "../../tools/bench/bench.ts";

/** What people feel as at once. */
const GOAL_MS = 100;
/** How many times slower than this machine the phone is. */
const SLOWDOWN = 5;
const SETTLING_MS = 600;
const ON_THE_GLASS_MS = 70;
const REACH_MS = 10_000;
const PHONE = { viewport: { width: 390, height: 844 }, hasTouch: true };

/** Each leads to another page, and the last one back to the notes. */
const BAR_BUTTONS = ["Notifications", "Messages", "Search", "Home"].map(
  (name) => `.bottom-bar [aria-label="${name}"]`,
);
/** Each opens something over the notes that Back closes. */
const OPENERS = [
  ".note-list .note-author-name",
  ".note-list .note-options",
  ".note-list .picture",
  '.note-list [aria-label^="Reply"]',
  '.note-list [aria-label^="Repost"]',
  '.note-list [aria-label^="Like"]',
  ".feed-switcher",
  ".titlebar [aria-label=Account]",
  ".bottom-bar-post",
];
const TABS = [".page-tab:nth-child(2)", ".page-tab:nth-child(1)"];
/** Each in a window of its own. One moment in which the machine does something else doesn't count then. */
const ROUNDS = 3;

/** Keeps how long the page took to show an answer to each press, in milliseconds. */
function watchPresses(): void {
  const durations: number[] = [];
  const options = { type: "event", durationThreshold: 16 };
  Object.assign(globalThis, { pressDurations: durations });
  new PerformanceObserver((list) => {
    for (const { name, duration } of list.getEntries()) if (name === "click") durations.push(duration);
  }).observe(options);
}

async function openNotes(page: Page): Promise<void> {
  await page.goto("/");
  await page
    .locator(OPENERS[0] ?? "")
    .first()
    .waitFor();
  await page.waitForTimeout(4 * SETTLING_MS);
}

/** Taps what is in view, as a finger does: no script looks for the element meanwhile. */
async function press(page: Page, session: CDPSession, selector: string): Promise<number> {
  const button = page.locator(selector).locator("visible=true").first();
  // On a busy machine Back may have come before what it was to close, and have led elsewhere.
  const isInReach = await button.click({ trial: true, timeout: REACH_MS }).then(
    () => true,
    () => false,
  );
  if (!isInReach) await openNotes(page);
  await button.evaluate((element) => element.scrollIntoView({ block: "center" }));
  await page.waitForTimeout(SETTLING_MS / 2);
  const box = await button.boundingBox();
  if (!box) throw new Error(`Nothing to press at ${selector}`);
  await page.evaluate("pressDurations.length = 0");
  const finger = { x: box.x + box.width / 2, y: box.y + box.height / 2 };
  await session.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints: [finger] });
  await page.waitForTimeout(ON_THE_GLASS_MS);
  await session.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
  await page.waitForTimeout(SETTLING_MS);
  return Number(await page.evaluate("Math.max(0, ...pressDurations)"));
}

/** Presses everything twice: what the first press has to prepare is there for the second one. */
async function pressAll(context: BrowserContext, durations: Map<string, number[]>): Promise<void> {
  await context.addInitScript(watchPresses);
  const page = await context.newPage();
  await openNotes(page);
  const session = await context.newCDPSession(page);
  await session.send("Emulation.setCPUThrottlingRate", { rate: SLOWDOWN });

  for (const time of ["first", "second"]) {
    const take = async (selector: string) => {
      const name = `${time} on ${selector}`;
      durations.set(name, [...(durations.get(name) ?? []), await press(page, session, selector)]);
    };
    for (const selector of [...BAR_BUTTONS, ...TABS]) await take(selector);
    for (const selector of OPENERS) {
      await take(selector);
      await page.evaluate("history.back()");
      await page.waitForTimeout(SETTLING_MS / 2);
    }
  }
}

/** How long a slow phone takes to answer the press that it is slowest with, beside what nobody notices. */
export async function measureSlowestPress(bench: Bench<NostrNetwork>): Promise<Measure> {
  const durations = new Map<string, number[]>();
  for (let round = 0; round < ROUNDS; round++) {
    const context = await bench.openContext(PHONE);
    await pressAll(context, durations);
    await context.close();
  }
  const presses = Array.from(durations, ([name, all]) => ({ name, duration: median(all) }));
  const slowest = presses.sort((a, b) => b.duration - a.duration)[0];
  if (!slowest) throw new Error("Nothing was pressed");
  return { name: `slowest press, ${slowest.name}`, client: slowest.duration, bare: GOAL_MS, unit: "ms" };
}
