/*
 * Measures how fast and how lean the client is in a browser: scrolling, ten columns at once, and
 * memory over many screens. Each of the measuring functions here opens a context of its own, so
 * that storage and cache don't carry over, and closes it when done. `measurements` joins them with
 * those from other modules under the names they are listed by. Where a result has `client` and
 * `bare`, the second is the yardstick for the first.
 */
import type { Request } from "playwright-core";
import {
  type Bench,
  type Measure,
  type Measurement,
  measureFirstPost,
  measureMemory,
  measureSlowVisits,
  scrollThrough,
} from "../tools/bench/bench.ts";
import { measureLongCatchup } from "./bench/longCatchup.ts";
import { fillTimeline, measureLongTimeline } from "./bench/longTimeline.ts";
import { measureLongYear } from "./bench/longYear.ts";

const POST_COUNT = 1000;
const POST = "#home-page .timeline-item .status";
const FRAMES = 700;
const SCREENS = ["/notifications", "/mentions", "/b", "/f", "/l", "/fh", "/p/l", "/trending", "/search", "/"];

/**
 * Scrolls a timeline of 1000 posts, then a page of plain paragraphs in the same browser, so that
 * both numbers come from the same machine.
 */
async function measureScrolling({ openContext }: Bench): Promise<Measure> {
  const context = await openContext();
  const page = await context.newPage();
  await fillTimeline(page, POST_COUNT);
  await page.goto("/");
  await page.waitForSelector(POST);
  // With a share of 0.99, one frame in a hundred may be slower than the result: 7 of the 700.
  const options = { frameCount: FRAMES, quickShare: 0.99 };
  const client = await scrollThrough(page, { column: "#home-page", ...options });
  // Nothing but as many lines of text.
  await page.evaluate((count) => {
    // 1000 lines of 100 px make 100,000 px to scroll. The count comes in as an argument, since
    // this function runs in the page and can't see the constants of the module.
    const lines = Array.from({ length: count }, () => {
      const line = document.createElement("p");
      line.style.height = "100px";
      line.textContent = "A line of text that stands for a post";
      return line;
    });
    document.body.replaceChildren(...lines);
    // Lets the plain page scroll whatever the client's styles, which still apply, say about
    // overflow.
    document.documentElement.style.overflow = document.body.style.overflow = "auto";
  }, POST_COUNT);
  const bare = await scrollThrough(page, options);
  await context.close();
  return { name: "slowest frame in a hundred", client, bare, unit: "ms" };
}

const COLUMNS = [
  { type: "following" },
  { type: "notifications" },
  { type: "mentions" },
  { type: "public" },
  { type: "public", local: "true" },
  { type: "trending" },
  { type: "bookmarks" },
  { type: "favourites" },
  { type: "hashtag", hashtag: "harbour" },
  { type: "hashtag", hashtag: "tea" },
];

/** Ten columns side by side from their first drawing on, while new posts come in. */
async function measureColumns({ openContext }: Bench): Promise<Measure> {
  const context = await openContext();
  const page = await context.newPage();
  // Waiting begins before the page is opened; the request could otherwise be over before anyone
  // listens. It is awaited only below.
  const asked = page.waitForRequest("**/api/v1/timelines/home*");
  await page.goto("/");
  // The client's own request supplies the authorization and the server's origin that the posts
  // written below need.
  const authorization = (await (await asked).headerValue("authorization")) ?? "";
  const { origin } = new URL((await asked).url());
  await page.waitForSelector(POST);
  await page.evaluate((columns) => {
    // Both settings are stored under the account, whose key is taken from the preferences that the
    // client has saved by now.
    const [account = ""] = Object.keys(JSON.parse(localStorage.getItem("preferences") ?? "{}"));
    localStorage.setItem("shortcuts", JSON.stringify({ [account]: columns }));
    localStorage.setItem("settings-shortcutsViewMode", JSON.stringify({ [account]: "multi-column" }));
  }, COLUMNS);
  // The client has to start anew to have the columns from its first drawing on.
  await page.reload();
  await page.waitForSelector("#columns");
  // Two new posts a second, sent from the bench process and not from the page, so that the writing
  // costs the measured page nothing. The time in the text keeps them apart.
  const writing = setInterval(() => {
    const body = JSON.stringify({ status: `The kettle is on, ${Date.now()}`, visibility: "public" });
    const headers = { authorization, "content-type": "application/json" };
    fetch(`${origin}/api/v1/statuses`, { method: "POST", headers, body }).catch(() => {});
  }, 500);
  const options = { column: "#columns > *", frameCount: FRAMES, quickShare: 0.99 };
  // The timer stops even if scrolling fails; it would go on posting and keep the process alive.
  const client = await scrollThrough(page, options).finally(() => clearInterval(writing));
  await context.close();
  // The least is the browser's own pace.
  return { name: "the same, ten columns", client, bare: 1000 / 60, unit: "ms" };
}

async function measureScreens({ openContext }: Bench): Promise<Measure> {
  const context = await openContext();
  const page = await context.newPage();
  await page.goto("/");
  await page.waitForSelector(POST);
  // Two rounds through the ten screens, 20 steps in all, so that every screen is also opened a
  // second time.
  const steps = [...SCREENS, ...SCREENS].map((path) => async () => {
    await page.evaluate((route) => {
      // Only the hash changes: the document stays, and with it whatever earlier screens left in
      // memory.
      location.hash = route;
    }, path);
    await page.waitForTimeout(500);
  });
  const measure = await measureMemory(page, steps);
  await context.close();
  return measure;
}

/**
 * Tells requests to the server's interface from those for the client's own files:
 * "/api/v1/statuses" matches, "/apis" doesn't, as the word has to end there.
 */
const isService = (request: Request) => /\/(api|nodeinfo|\.well-known)\b/.test(request.url());
const firstPost = { selector: POST, isService };

export const measurements: Measurement[] = [
  { name: "the first post", take: (bench) => measureFirstPost(bench, firstPost) },
  { name: "visits on a slow line", take: (bench) => measureSlowVisits(bench, firstPost) },
  { name: "frames while scrolling", take: measureScrolling },
  { name: "a long timeline", take: measureLongTimeline },
  { name: "ten columns", take: measureColumns },
  { name: "memory after many screens", take: measureScreens },
  { name: "a long catch-up", take: measureLongCatchup },
  { name: "a year's posts", take: measureLongYear },
];
