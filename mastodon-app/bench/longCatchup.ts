/*
 * Measures how long the page stands still when the sorting or filter of a catch-up over 2000 posts
 * changes. `openLongCatchup` prepares the posts and opens the list, `pressChoices` works through
 * the controls inside the page, and `measureLongCatchup` repeats that and keeps one number. The
 * rounds are compared by position, so each has to press the same choices in the same order.
 */
import type { Page } from "playwright-core";
import type { Bench, Measure } from "../../tools/bench/bench.ts";
import { giveManyPosts, skipPauses } from "./manyPosts.ts";

const COUNT = 2000;
const ROUNDS = 3;
const PAUSE_MS = 1000;
const HOUR_MS = 3_600_000;

interface Change {
  name: string;
  longestFrameMs: number;
}

/** Presses every choice, and tells how long the longest frame after each press took. */
export const pressChoices = (page: Page): Promise<Change[]> =>
  page.evaluate(async () => {
    // All of this runs in the page, so the helpers are defined in here and no constant of the
    // module can be used.
    const changes: Change[] = [];
    const press = async (selector: string) => {
      const choice = document.querySelector<HTMLInputElement>(selector);
      // Resolves with the time of a frame, so the first gap measured includes the work that the
      // click sets off.
      let last = await new Promise(requestAnimationFrame);
      choice?.click();
      let longestFrameMs = 0;
      for (let frame = 0; frame < 8; frame++) {
        const now = await new Promise(requestAnimationFrame);
        longestFrameMs = Math.max(longestFrameMs, now - last);
        last = now;
      }
      // Recorded even if no element was found, which keeps the positions equal from round to
      // round.
      changes.push({ name: selector, longestFrameMs });
    };
    // Gives selectors instead of elements: each press looks its input up anew, even if the list of
    // choices was redrawn.
    const read = (group: string) =>
      [...document.querySelectorAll<HTMLInputElement>(`${group} input`)].map(
        ({ name }) => `[name="${name}"]`,
      );
    const [all = "", ...categories] = read(".filter-category");
    for (const category of categories) {
      // Back to the first choice after each category, so that every one starts from the same list.
      await press(category);
      await press(all);
    }
    for (const sort of read(".filter-sort")) {
      await press(sort);
      // The other way round
      await press(sort);
    }
    // Backwards, to end on the first choice of the group.
    for (const group of read(".filter-group").reverse()) await press(group);
    const author = ".filter-author input";
    await press(author);
    await press(author);
    return changes;
  });

/** A catch-up over many posts, opened */
export async function openLongCatchup({ openContext }: Bench): Promise<Page> {
  const context = await openContext();
  const page = await context.newPage();
  const to = Date.now();
  const address = "**/api/v1/timelines/home*";
  // The posts are spread over the 48 hours before now. They are set up before the page is opened
  // and can ask for its timeline.
  await giveManyPosts(page, { address, count: COUNT, from: to - 48 * HOUR_MS, to, authorCount: 400 });
  await skipPauses(page, PAUSE_MS);
  await page.goto("/#/catchup");
  await page.getByRole("slider").fill("13");
  await page.getByRole("button", { name: "Catch up", exact: true }).click();
  await page.waitForSelector(".catchup-list > li > a");
  return page;
}

/** The slowest of all changes of sorting or filter, each at the best of some tries */
export async function measureLongCatchup(bench: Bench): Promise<Measure> {
  const page = await openLongCatchup(bench);
  const best: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    for (const [index, { longestFrameMs }] of (await pressChoices(page)).entries()) {
      // Tries of 40, 25 and 31 ms count as 25, which drops chance delays. The result is then the
      // largest of these best times, so one slow choice is enough to raise it.
      best[index] = Math.min(best[index] ?? Number.POSITIVE_INFINITY, longestFrameMs);
    }
  }
  await page.context().close();
  return { name: "catch-up, slowest change", client: Math.max(...best), bare: 1000 / 60, unit: "ms" };
}
