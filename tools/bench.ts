import {
  type Browser,
  type BrowserContext,
  type CDPSession,
  chromium,
  type Page,
  type Request,
} from "playwright-core";
import { findChromium } from "./chromium.ts";
import type { RunningClient } from "./client.ts";
import { startOwnClient } from "./ownClient.ts";
import { serveSite } from "./serve.ts";
import { createSignedInStorage } from "./signIn.ts";

const ROUNDS = 7;
const POST_COUNT = 1000;
const POST = ".small-post:not(.post-skeleton)";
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

interface Measure {
  name: string;
  client: number;
  /** The least that a browser needs for the same. */
  bare: number;
  unit: string;
}

function median(values: number[]): number {
  const sorted = [...values].sort((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)] ?? Number.NaN;
}

async function openContext(browser: Browser, client: RunningClient): Promise<BrowserContext> {
  const [{ handle } = { handle: "" }] = client.accounts;
  const context = await browser.newContext({
    baseURL: client.clientUrl,
    viewport: { width: 1280, height: 900 },
    storageState: await createSignedInStorage(client, handle),
  });
  // The functions below go to the page as this process runs them, with calls that keep their names.
  await context.addInitScript("globalThis.__name = (target) => target");
  return context;
}

async function countBytes(session: CDPSession, work: () => Promise<void>): Promise<number> {
  let bytes = 0;
  const add = ({ encodedDataLength }: { encodedDataLength: number }) => {
    bytes += encodedDataLength;
  };
  await session.send("Network.enable");
  session.on("Network.loadingFinished", add);
  await work();
  session.off("Network.loadingFinished", add);
  return bytes;
}

/** Milliseconds from the start of the navigation until the page shows what `selector` finds. */
async function timeUntil(page: Page, path: string, selector: string): Promise<number> {
  await page.addInitScript((wanted) => {
    const look = () => {
      if (document.querySelector(wanted)) performance.mark("shown");
      else requestAnimationFrame(look);
    };
    look();
  }, selector);
  await page.goto(path);
  const mark = await page.waitForFunction(() => performance.getEntriesByName("shown")[0]?.startTime);
  return Number(await mark.jsonValue());
}

/** The requests to services that the client makes until its first post, as code for a page that does only that. */
async function writeBarePage(requests: Request[]): Promise<string> {
  const calls = await Promise.all(
    requests.map(async (request) => {
      const sent = await request.allHeaders();
      const names = ["authorization", "atproto-proxy", "atproto-accept-labelers", "content-type"];
      const headers = Object.fromEntries(names.flatMap((name) => (sent[name] ? [[name, sent[name]]] : [])));
      return [request.url(), { method: request.method(), headers, body: request.postData() ?? undefined }];
    }),
  );
  return `<!doctype html><body><script>
    Promise.all(${JSON.stringify(calls)}.map(([url, options]) => fetch(url, options).then((answer) => answer.text(), String)))
      .then((texts) => document.body.append(Object.assign(document.createElement("p"), { textContent: texts.join("").slice(0, 300) })));
  </script>`;
}

async function measureFirstPost(browser: Browser, client: RunningClient): Promise<Measure[]> {
  const times: { client: number[]; bare: number[] } = { client: [], bare: [] };
  const bytes = { client: 0, bare: 0 };
  for (let round = 0; round < ROUNDS; round++) {
    const context = await openContext(browser, client);
    const page = await context.newPage();
    const requests: Request[] = [];
    page.on("request", (request) => {
      if (request.url().includes("/xrpc/")) requests.push(request);
    });
    const session = await context.newCDPSession(page);
    bytes.client = await countBytes(session, async () => {
      times.client.push(await timeUntil(page, "/", POST));
    });
    const barePage = await writeBarePage(requests);
    await context.close();

    // Browsers let only a page that itself comes from this machine call servers on it.
    const server = await serveSite({
      port: 0,
      getFiles: () => new Map([["/index.html", Buffer.from(barePage)]]),
    });
    const address = server.address();
    const port = typeof address === "object" ? address?.port : undefined;
    const bareContext = await openContext(browser, client);
    const bare = await bareContext.newPage();
    const bareSession = await bareContext.newCDPSession(bare);
    bytes.bare = await countBytes(bareSession, async () => {
      times.bare.push(await timeUntil(bare, `http://localhost:${port}/`, "p"));
    });
    await bareContext.close();
    server.close();
  }
  return [
    { name: "time to the first post", client: median(times.client), bare: median(times.bare), unit: "ms" },
    { name: "bytes until the first post", client: bytes.client / 1024, bare: bytes.bare / 1024, unit: "KB" },
  ];
}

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

/** How long one frame in twenty takes or longer while the page scrolls by, in milliseconds. */
function scrollThrough(page: Page): Promise<number> {
  return page.evaluate(async () => {
    const frames: number[] = [];
    let last = performance.now();
    for (let frame = 0; frame < 240; frame++) {
      window.scrollBy(0, 150);
      await new Promise(requestAnimationFrame);
      const now = performance.now();
      frames.push(now - last);
      last = now;
    }
    return frames.sort((a, b) => a - b)[Math.floor(frames.length * 0.95)] ?? 0;
  });
}

async function measureLongFeed(browser: Browser, client: RunningClient): Promise<Measure[]> {
  const context = await openContext(browser, client);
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

async function measureMemory(browser: Browser, client: RunningClient): Promise<Measure> {
  const context = await openContext(browser, client);
  const page = await context.newPage();
  const session = await context.newCDPSession(page);
  const readMegabytes = async () => {
    await session.send("HeapProfiler.collectGarbage");
    const { usedSize } = await session.send("Runtime.getHeapUsage");
    return usedSize / 1024 / 1024;
  };
  await page.goto("/");
  await page.waitForSelector(POST);
  const bare = await readMegabytes();
  for (const path of [...SCREENS, ...SCREENS]) {
    await page.evaluate(`window.router.go(${JSON.stringify(path)})`);
    await page.waitForTimeout(300);
  }
  const memory = await readMegabytes();
  await context.close();
  return { name: "memory after 20 screens", client: memory, bare, unit: "MB" };
}

const own = await startOwnClient();
const browser = await chromium.launch({ executablePath: await findChromium() });
try {
  const measures = [
    ...(await measureFirstPost(browser, own.running)),
    ...(await measureLongFeed(browser, own.running)),
    await measureMemory(browser, own.running),
  ];
  const cell = (value: number, unit: string) => `${value.toFixed(value < 10 ? 1 : 0)} ${unit}`.padStart(12);
  console.log(`\n${"".padEnd(30)}${"client".padStart(12)}${"bare page".padStart(12)}${"ratio".padStart(8)}`);
  for (const { name, client, bare, unit } of measures) {
    console.log(
      name.padEnd(30) + cell(client, unit) + cell(bare, unit) + (client / bare).toFixed(2).padStart(8),
    );
  }
} finally {
  await browser.close();
  await own.stop();
}
