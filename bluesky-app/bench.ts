import type { Page, Request } from "playwright-core";
import {
  type Bench,
  type Measure,
  measureFirstPost,
  measureMemory,
  measureSlowVisits,
  scrollThrough,
} from "../tools/bench/bench.ts";

const POST_COUNT = 1000;
const FAR_COUNT = 5000;
const POST = ".small-post:not(.post-skeleton)";
const ITEM = ".feed-container:not([hidden]) .feed-item";
const SCREENS = [
  "/search",
  "/notifications",
  "/feeds",
  "/lists",
  "/bookmarks",
  "/messages",
  "/settings",
  "/settings/appearance",
  "/profile",
  "/",
];

/** Answers the timeline with the real posts over and over, each under an identity of its own. */
async function fillTimeline(page: Page): Promise<void> {
  await page.route("**/app.bsky.feed.getTimeline*", async (route) => {
    if (route.request().method() !== "GET") return route.fallback();
    const answer = await route.fetch();
    const { feed }: { feed: { post: { uri: string } }[] } = await answer.json();
    const plain = feed.filter((item) => !("reply" in item) && !("reason" in item));
    const many = Array.from({ length: POST_COUNT }, (_, index) => {
      const item = structuredClone(plain[index % plain.length]);
      if (item) item.post.uri += `x${index}`;
      return item;
    });
    return route.fulfill({ response: answer, json: { feed: many } });
  });
}

async function measureLongFeed({ openContext }: Bench): Promise<Measure[]> {
  const context = await openContext();
  const page = await context.newPage();
  await fillTimeline(page);
  await page.addInitScript(
    ([selector, count]) => {
      performance.setResourceTimingBufferSize(5000);
      const look = () => {
        const answer = performance
          .getEntriesByType("resource")
          .find(({ name }) => name.includes("getTimeline"));
        if (
          document.querySelectorAll(selector).length >= count &&
          answer instanceof PerformanceResourceTiming
        ) {
          performance.measure("drawn", { start: answer.responseEnd, end: performance.now() });
        } else requestAnimationFrame(look);
      };
      look();
    },
    [POST, POST_COUNT] as const,
  );
  await page.goto("/");
  const drawn = await page.waitForFunction(() => performance.getEntriesByName("drawn")[0]?.duration);
  const drawMs = Number(await drawn.jsonValue());
  const frameMs = await scrollThrough(page);

  // The same elements once more, written by the browser itself from their markup.
  const bareDrawMs = await page.evaluate(async (selector) => {
    const feed = document.querySelector(selector)?.closest(".feed");
    const main = document.createElement("main");
    const markup = feed?.outerHTML ?? "";
    window.scrollTo(0, 0);
    const start = performance.now();
    main.innerHTML = markup;
    document.body.replaceChildren(main);
    await new Promise(requestAnimationFrame);
    await new Promise((done) => setTimeout(done));
    return performance.now() - start;
  }, POST);
  const bareFrameMs = await scrollThrough(page);
  await context.close();
  return [
    { name: `drawing ${POST_COUNT} posts`, client: drawMs, bare: bareDrawMs, unit: "ms" },
    { name: "slow frames while scrolling", client: frameMs, bare: bareFrameMs, unit: "ms" },
  ];
}

/** Gives the timeline page by page, as many as are wanted. */
async function serveEndlessTimeline(page: Page): Promise<void> {
  let given = 0;
  await page.route("**/app.bsky.feed.getTimeline*", async (route) => {
    const { method, url } = { method: route.request().method(), url: route.request().url() };
    if (method !== "GET") return route.fallback();
    const answer = await route.fetch({ url: url.replace(/cursor=[^&]*/, "cursor=") });
    const { feed }: { feed: { post: { uri: string } }[] } = await answer.json();
    for (const { post } of feed) post.uri += `x${given++}`;
    return route.fulfill({ response: answer, json: { feed, cursor: `${given}` } });
  });
}

/** However far one reads, it goes as smoothly as at the start. */
async function measureFarReading({ openContext }: Bench): Promise<Measure> {
  const context = await openContext();
  const page = await context.newPage();
  await serveEndlessTimeline(page);
  await page.goto("/");
  await page.waitForSelector(POST);
  const readTo = (count: number) =>
    page.evaluate(
      async ([selector, wanted]) => {
        while (document.querySelectorAll(selector).length < wanted) {
          window.scrollBy(0, 1500);
          await new Promise(requestAnimationFrame);
        }
        window.scrollBy(0, -40_000);
      },
      [ITEM, count] as const,
    );
  await readTo(POST_COUNT);
  const bare = await scrollThrough(page);
  await readTo(FAR_COUNT);
  const client = await scrollThrough(page);
  await context.close();
  return { name: `the same at ${FAR_COUNT} posts`, client, bare, unit: "ms" };
}

async function measureScreens({ openContext }: Bench): Promise<Measure> {
  const context = await openContext();
  const page = await context.newPage();
  await page.goto("/");
  await page.waitForSelector(POST);
  const steps = [...SCREENS, ...SCREENS].map((path) => async () => {
    await page.evaluate(`window.router.go(${JSON.stringify(path)})`);
    await page.waitForTimeout(300);
  });
  const measure = await measureMemory(page, steps);
  await context.close();
  return measure;
}

export async function measureClient(bench: Bench): Promise<Measure[]> {
  const isService = (request: Request) => request.url().includes("/xrpc/");
  const firstPost = { selector: POST, isService };
  return [
    ...(await measureFirstPost(bench, firstPost)),
    ...(await measureSlowVisits(bench, firstPost)),
    ...(await measureLongFeed(bench)),
    await measureFarReading(bench),
    await measureScreens(bench),
  ];
}
