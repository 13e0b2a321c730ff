/*
 * Measures how much layout costs per frame when one scrolls in a home timeline of 1,000 posts and
 * in one of 10,000. A route handler answers in the server's place, so it has to be set up before
 * the page opens. The page is then scrolled to the bottom until the wanted number of rows is
 * there, and only the way back up is measured, as the difference between two readings of
 * Chromium's performance metrics.
 */
import type { Page } from "playwright-core";
import { resolveLocalhostNames } from "../../practice/shared/localhostNames.ts";
import { type Bench, type Measure, scrollThrough } from "../../tools/bench/bench.ts";

const PAGE_COUNT = 50;
const FRAMES = 300;

interface TimelinePost {
  id: string;
  reblog: object | null;
  in_reply_to_id: string | null;
}

/** Answers the home timeline with the real posts over and over, each under an id of its own, a page at a time. */
export async function fillTimeline(page: Page, count: number): Promise<void> {
  resolveLocalhostNames();
  let plain: TimelinePost[] = [];
  let given = 0;
  await page.route("**/api/v1/timelines/home*", async (route) => {
    const url = new URL(route.request().url());
    // Requests for newer posts get an empty list, so that nothing is added on top during the
    // measurement.
    if (url.searchParams.has("since_id") || url.searchParams.has("min_id"))
      return route.fulfill({ json: [] });
    if (plain.length === 0) {
      const headers = { authorization: (await route.request().headerValue("authorization")) ?? "" };
      const all: TimelinePost[] = await (await fetch(url, { headers })).json();
      plain = all.filter(({ reblog, in_reply_to_id }) => !reblog && !in_reply_to_id);
    }
    // A request without max_id begins at the top again. Later pages go on from this count and not
    // from the max_id they name, so they have to be asked for one after another.
    if (!url.searchParams.has("max_id")) given = 0;
    // Either length comes in 50 pages: 1,000 posts as 20 a page, 10,000 as 200. A first page of 20
    // has the ids 9000000 down to 8999981, and its link asks for max_id=8999981.
    const json = Array.from({ length: Math.min(count / PAGE_COUNT, count - given) }, (_, index) => ({
      ...plain[(given + index) % plain.length],
      id: String(9_000_000 - given - index),
    }));
    given += json.length;
    const next = `${url.origin}${url.pathname}?max_id=${json.at(-1)?.id}`;
    return route.fulfill({
      json,
      headers: {
        "access-control-allow-origin": "*",
        "access-control-expose-headers": "Link",
        ...(given < count && { link: `<${next}>; rel="next"` }),
      },
    });
  });
}

/** Reads the home timeline to its end and then back up. Tells how long a frame's layout takes there. */
async function measureLayout({ openContext }: Bench, count: number): Promise<number> {
  const context = await openContext();
  const page = await context.newPage();
  await fillTimeline(page, count);
  await page.goto("/");
  await page.waitForSelector("#home-page .timeline-row");
  await page.evaluate(async (last) => {
    const column = document.querySelector("#home-page");
    while (column && column.querySelectorAll(".timeline-row").length < last) {
      column.scrollTo(0, column.scrollHeight);
      await new Promise(requestAnimationFrame);
    }
  }, count);
  const session = await context.newCDPSession(page);
  await session.send("Performance.enable");
  const readLayoutMs = async () => {
    const { metrics } = await session.send("Performance.getMetrics");
    // The metric is a running total in seconds. Were it missing, NaN would show in the result,
    // where 0 would pass for a fast page.
    return 1000 * (metrics.find(({ name }) => name === "LayoutDuration")?.value ?? Number.NaN);
  };
  const before = await readLayoutMs();
  await scrollThrough(page, { column: "#home-page", frameCount: FRAMES, step: -150 });
  const layoutMs = (await readLayoutMs()) - before;
  await context.close();
  return layoutMs / FRAMES;
}

/** However far one has read, a frame costs what it did at the start. */
export async function measureLongTimeline(bench: Bench): Promise<Measure> {
  const bare = await measureLayout(bench, 1000);
  const client = await measureLayout(bench, 10_000);
  return { name: "layout, 10,000 posts to 1,000", client, bare, unit: "ms" };
}
