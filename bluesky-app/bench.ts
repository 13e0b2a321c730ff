/*
 * Lists what is measured of the client: the first post, visits on a slow line, long reading, and
 * memory. The shared bench tools take some of these by themselves, given the selector of a post
 * and a test for service requests. Reading on, changing screens and signing in by OAuth need steps
 * of their own, which stand here and wait for a real post before they go on.
 */
import type { Page, Request } from "playwright-core";
import type { BlueskyNetwork } from "../practice/bluesky/index.ts";
import {
  type Bench,
  type Measure,
  type Measurement,
  measureFirstPost,
  measureMemory,
  measureSlowVisits,
  STEP_PATIENCE_MS,
  scrollThrough,
} from "../tools/bench/bench.ts";
import { moveMouseOn } from "../tools/moveMouseOn.ts";
import { APP_URL, signIn, startOauthNetwork } from "./flows/oauthNetwork.ts";

const POST_COUNT = 1000;
const FAR_COUNT = 5000;
/**
 * Skeletons are shut out, or a wait for the first post would end before one has come.
 */
const POST = ".small-post:not(.post-skeleton)";
const ITEM = ".feed-container:not([hidden]) .feed-item";
/**
 * The round ends at the home page, where it also began, so that a second round starts from the
 * same place.
 */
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

/** Gives the timeline page by page, as many as are wanted. */
async function serveEndlessTimeline(page: Page): Promise<void> {
  let given = 0;
  await page.route("**/app.bsky.feed.getTimeline*", async (route) => {
    const { method, url } = { method: route.request().method(), url: route.request().url() };
    // Requests of other kinds to this address, such as a preflight, go on to whatever else handles
    // them.
    if (method !== "GET") return route.fallback();
    // The client's cursor was made up below and means nothing to the network. It is taken out, so
    // the same first page comes each time.
    const answer = await route.fetch({ url: url.replace(/cursor=[^&]*/, "cursor=") });
    const { feed }: { feed: { post: { uri: string } }[] } = await answer.json();
    for (const { post } of feed) post.uri += `x${given++}`;
    return route.fulfill({ response: answer, json: { feed, cursor: `${given}` } });
  });
}

/** Reads on until the timeline holds so many posts; gives how long one frame in twenty takes or longer. */
function readTo(page: Page, count: number): Promise<number> {
  // The function runs inside the page and can't see this module's constants, so the selector and
  // the count are handed over.
  return page.evaluate(
    async ([selector, wanted]) => {
      const frames: number[] = [];
      let last = performance.now();
      // Only the count ends this loop, so the timeline must never run out of posts.
      while (document.querySelectorAll(selector).length < wanted) {
        window.scrollBy(0, 300);
        await new Promise(requestAnimationFrame);
        const now = performance.now();
        frames.push(now - last);
        last = now;
      }
      // Of 100 sorted frames this takes index 95, so five of them last that long or longer. If the
      // posts were there already, no frame was timed and the answer is 0.
      return frames.sort((a, b) => a - b)[Math.floor(frames.length * 0.95)] ?? 0;
    },
    [ITEM, count] as const,
  );
}

/** However far one reads, it goes as smoothly as through a few posts that stand there as mere markup. */
async function measureReading({ openContext }: Bench): Promise<Measure[]> {
  const context = await openContext();
  const page = await context.newPage();
  await serveEndlessTimeline(page);
  await page.goto("/");
  await page.waitForSelector(POST);
  const near = await readTo(page, POST_COUNT);
  // Reads on to 4000 posts and drops the result, so that `far` times only the last thousand, as
  // `near` times the first.
  await readTo(page, FAR_COUNT - POST_COUNT);
  const far = await readTo(page, FAR_COUNT);
  await page.evaluate((selector) => {
    const markup = document.querySelector(selector)?.closest(".feed")?.outerHTML ?? "";
    // Parsed anew from text, the posts have lost the listeners that the client put on them. What
    // scrolling costs now is the browser's own share, and both measures are held against it.
    document.body.innerHTML = `<main>${markup}</main>`;
    document.querySelector(selector)?.scrollIntoView();
  }, POST);
  const bare = await scrollThrough(page, { frameCount: 100 });
  await context.close();
  return [
    { name: `slow frames, ${POST_COUNT} posts`, client: near, bare, unit: "ms" },
    { name: `slow frames, ${FAR_COUNT} posts`, client: far, bare, unit: "ms" },
  ];
}

async function measureScreens({ openContext }: Bench): Promise<Measure> {
  const context = await openContext();
  const page = await context.newPage();
  await page.goto("/");
  await page.waitForSelector(POST);
  // Ten screens, twice over, make 20 steps. With 300 ms of waiting after each, they take at least
  // six seconds.
  const steps = [...SCREENS, ...SCREENS].map((path) => async () => {
    // Goes by the client's own router: loading each address anew would start the page's memory
    // afresh.
    await page.evaluate(`window.router.go(${JSON.stringify(path)})`);
    await page.waitForTimeout(300);
  });
  const measure = await measureMemory(page, steps);
  await context.close();
  return measure;
}

const isService = (request: Request) => request.url().includes("/xrpc/");
const firstPost = { selector: POST, isService };

/** On the web people sign in at their own server, and each request needs a proof of it. */
async function measureOauthVisit({ running }: Bench<BlueskyNetwork>): Promise<Measure[]> {
  const { appView } = running.urls;
  // Posts of the practice network are fetched first, since the OAuth network needs them as its
  // timeline when it starts.
  const posts = await fetch(`${appView}/xrpc/app.bsky.feed.getAuthorFeed?actor=marta.test&limit=41`);
  const { account, browser, stop } = await startOauthNetwork(running.settings, {
    timeline: await posts.text(),
  });
  // Signs in on a page that is then closed. The context keeps what was stored, so a page opened in
  // it later is signed in from the start.
  const openContext = async () => {
    const context = await browser.newContext({ baseURL: APP_URL, viewport: { width: 1280, height: 900 } });
    context.setDefaultTimeout(STEP_PATIENCE_MS);
    await context.addInitScript("globalThis.__name = (target) => target");
    await context.addInitScript(moveMouseOn);
    const page = await context.newPage();
    await page.goto("/login");
    await signIn(page, account);
    await page.waitForSelector(POST);
    await page.close();
    return context;
  };
  try {
    const authorization = `Bearer ${account.accessJwt}`;
    const visits = await measureSlowVisits(
      { running, browser, openContext },
      { ...firstPost, authorization },
    );
    // Signing in has left the client in the browser's cache, so none of them is the first.
    return visits.slice(1).map((visit) => ({ ...visit, name: "next visit, OAuth, slow line" }));
  } finally {
    // Runs also when a visit fails, so that the network started above doesn't outlive the
    // measurement.
    await stop();
  }
}

/**
 * A measurement may give one measure, as the memory does, or several, as reading on does.
 */
export const measurements: Measurement<BlueskyNetwork>[] = [
  { name: "the first post", take: (bench) => measureFirstPost(bench, firstPost) },
  { name: "visits on a slow line", take: (bench) => measureSlowVisits(bench, firstPost) },
  { name: "visits signed in by OAuth", take: measureOauthVisit },
  { name: "reading on", take: measureReading },
  { name: "memory after many screens", take: measureScreens },
];
