import type { Page } from "playwright-core";
import type { Bench, Measure } from "../../tools/bench/bench.ts";
import { giveManyPosts, skipPauses } from "./manyPosts.ts";

const COUNT = 20_000;
const PAUSE_MS = 500;
const YEAR = new Date().getFullYear() - 1;
/** What is typed, letter by letter */
const WORDS = ["gohu", "ar meco", "zeka fa"];

/** Counts the frames from now on. What it gives tells how long the longest but one in a hundred were. */
export async function watchFrames(page: Page): Promise<() => Promise<number>> {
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
  return () =>
    frames.evaluate((times) => [...times].sort((a, b) => a - b)[Math.floor(times.length * 0.99)] ?? 0);
}

/** Everything that somebody with many posts has written in a year is gathered, and then searched. */
export async function measureLongYear({ openContext }: Bench): Promise<Measure[]> {
  const context = await openContext();
  const page = await context.newPage();
  const [from, to] = [Date.UTC(YEAR, 0, 2), Date.UTC(YEAR, 11, 30)];
  await giveManyPosts(page, {
    address: "**/api/v1/accounts/*/statuses*",
    count: COUNT,
    from,
    to,
    authorCount: 1,
  });
  await skipPauses(page, PAUSE_MS);
  await page.goto("/#/yip");
  await page.getByLabel("Year", { exact: true }).fill(String(YEAR));
  const readGathering = await watchFrames(page);
  await page.getByRole("button", { name: "Generate" }).click();
  await page.waitForURL(/year=/, { timeout: 120_000 });
  const gathering = await readGathering();
  await page.waitForSelector(".calendar-month");

  const readSearching = await watchFrames(page);
  await page.keyboard.press("/");
  const field = page.getByPlaceholder(`Search posts in ${YEAR}…`);
  for (const words of WORDS) {
    await field.fill("");
    await field.pressSequentially(words, { delay: 200 });
    await page.waitForSelector("#year-in-posts-page .status");
  }
  const searching = await readSearching();
  await context.close();
  const bare = 1000 / 60;
  return [
    { name: "a year's posts, gathered", client: gathering, bare, unit: "ms" },
    { name: "the same, searched", client: searching, bare, unit: "ms" },
  ];
}
