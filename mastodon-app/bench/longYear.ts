/*
 * Measures how smoothly the page runs while it gathers 20,000 posts of last year, and then while
 * months are opened and words are searched. The made-up posts and the shortened pauses are set up
 * before the page opens, since both have to be there for its first requests and scripts. Each of
 * the two parts has a frame watcher of its own, started just before the work it measures.
 */
import type { Page } from "playwright-core";
import type { Bench, Measure } from "../../tools/bench/bench.ts";
import { giveManyPosts, skipPauses } from "./manyPosts.ts";

const COUNT = 20_000;
const PAUSE_MS = 500;
const YEAR = new Date().getFullYear() - 1;
/** What is typed, letter by letter */
const WORDS = ["be gohu", "meco", "co di zeka"];
const MONTHS = [2, 7, 10];
const LOOK_MS = 1000;

/** Counts the frames from now on. What it gives tells how long one frame in a hundred takes or longer. */
async function watchFrames(page: Page): Promise<() => Promise<number>> {
  const frames = await page.evaluateHandle(() => {
    const times: number[] = [];
    let last = performance.now();
    const note = () => {
      const now = performance.now();
      times.push(now - last);
      last = now;
      requestAnimationFrame(note);
    };
    requestAnimationFrame(note);
    return times;
  });
  // With 300 frames this takes place 297 of the sorted times, the third longest. Without a frame
  // it gives 0. Sorting a copy keeps the page's own list in order.
  return () =>
    frames.evaluate((times) => [...times].sort((a, b) => a - b)[Math.floor(times.length * 0.99)] ?? 0);
}

/** All that somebody with many posts has written in a year is gathered, and then looked through and searched. */
export async function measureLongYear({ openContext }: Bench): Promise<Measure[]> {
  const context = await openContext();
  const page = await context.newPage();
  // A day is left free at either end, so that the posts fall into the same year in every time
  // zone.
  const [from, to] = [Date.UTC(YEAR, 0, 2), Date.UTC(YEAR, 11, 30)];
  await giveManyPosts(page, {
    address: "**/api/v1/accounts/*/statuses*",
    count: COUNT,
    from,
    to,
    authorCount: 1,
  });
  // Only timeouts of exactly this length are cut to 0, so the number has to equal the client's own
  // pause.
  await skipPauses(page, PAUSE_MS);
  await page.goto("/#/yip");
  await page.getByLabel("Year", { exact: true }).fill(String(YEAR));
  const readGathering = await watchFrames(page);
  await page.getByRole("button", { name: "Generate" }).click();
  await page.waitForURL(/year=/);
  const gathering = await readGathering();
  await page.waitForSelector(".calendar-month");

  const readSearching = await watchFrames(page);
  for (const month of MONTHS) {
    await page.locator(`.calendar-month[data-month="${month}"]`).click();
    await page.waitForSelector("#year-in-posts-page .status");
    await page.waitForTimeout(LOOK_MS);
  }
  await page.keyboard.press("/");
  const field = page.getByPlaceholder(`Search posts in ${YEAR}…`);
  for (const words of WORDS) {
    await field.fill("");
    // The words are made of the syllables that the posts are written with, so they can be found:
    // "gohu" is word 174, as 174 % 24 gives "go" and 174 / 24, rounded down, gives "hu".
    await field.pressSequentially(words, { delay: 200 });
    await page.waitForSelector("#year-in-posts-page .status");
  }
  const searching = await readSearching();
  await context.close();
  const bare = 1000 / 60;
  return [
    { name: "gathering a year's posts", client: gathering, bare, unit: "ms" },
    { name: "searching a year's posts", client: searching, bare, unit: "ms" },
  ];
}
