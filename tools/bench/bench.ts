import type {
  Browser,
  BrowserContext,
  BrowserContextOptions,
  CDPSession,
  Page,
  Request,
} from "playwright-core";
import type { PracticeFacts } from "../../practice/network.ts";
import type { RunningClient } from "../runningClients.ts";
import { serveSite } from "../serve.ts";

const ROUNDS = 7;
const SLOW_ROUNDS = 3;
/** What services tell requests apart by. */
const SERVICE_HEADERS = /^(authorization|accept|content-type|atproto-.*)$/;

export interface Measure {
  name: string;
  client: number;
  /** The least that a browser needs for the same. */
  bare: number;
  unit: string;
}

/** What a client measures itself with. */
export interface Bench<Network extends PracticeFacts = PracticeFacts> {
  running: RunningClient<Network>;
  browser: Browser;
  /** A new browser context in which the first account has signed in. */
  openContext(options?: BrowserContextOptions): Promise<BrowserContext>;
}

/** Figures that are taken together. They leave the practice network as it was, also when they can't be taken. */
export interface Measurement<Network extends PracticeFacts = PracticeFacts> {
  /** Stands for the figures when there are none. */
  name: string;
  take(bench: Bench<Network>): Promise<Measure | Measure[]>;
}

/** A busy machine needs this long for a step that takes seconds. */
export const STEP_PATIENCE_MS = 300_000;

export function median(values: number[]): number {
  const sorted = [...values].sort((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)] ?? Number.NaN;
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
export async function timeUntil(page: Page, path: string, selector: string): Promise<number> {
  await page.addInitScript((wanted) => {
    const look = () => {
      if (document.querySelector(wanted)) console.debug("shown", performance.now());
      else requestAnimationFrame(look);
    };
    look();
  }, selector);
  // The page tells by itself: to be asked, it would first have to read 300 KB of the asker's code, slowed down as it is.
  const [message] = await Promise.all([
    page.waitForEvent("console", (each) => each.text().startsWith("shown ")),
    page.goto(path),
  ]);
  return Number(message.text().split(" ")[1]);
}

/** A phone some years old, on a line as many people have it. */
export async function slowDown(session: CDPSession): Promise<void> {
  await session.send("Network.enable");
  await session.send("Network.emulateNetworkConditions", {
    offline: false,
    latency: 150,
    downloadThroughput: 1_600_000 / 8,
    uploadThroughput: 750_000 / 8,
  });
  await session.send("Emulation.setCPUThrottlingRate", { rate: 4 });
}

/** A page of its own for a measurement; it ends with the context. */
async function openSlowPage(context: BrowserContext): Promise<Page> {
  const page = await context.newPage();
  await slowDown(await context.newCDPSession(page));
  return page;
}

/** Serves one page beside the client: browsers let only a page that itself comes from this machine call servers on it. */
async function withBarePage<T>(page: string, work: (address: string) => Promise<T>): Promise<T> {
  const content = Buffer.from(page);
  const server = await serveSite({ port: 0, getFiles: () => new Map([["/index.html", content]]) });
  const address = server.address();
  const port = typeof address === "object" ? address?.port : undefined;
  try {
    return await work(`http://localhost:${port}/`);
  } finally {
    server.close();
  }
}

export interface FirstPost {
  path?: string;
  /** Finds the first post once it shows. */
  selector: string;
  /** Whether a request is one to a service, which the bare page has to make too. */
  isService(request: Request): boolean;
  /** For the bare page, where it can't repeat what the client authorises its requests with. */
  authorization?: string;
}

/** The requests to services that the client makes until its first post, as code for a page that does only that. */
async function writeBarePage(requests: Request[], authorization?: string): Promise<string> {
  const calls = await Promise.all(
    requests.map(async (request) => {
      const sent = await request.allHeaders();
      const headers = Object.fromEntries(Object.entries(sent).filter(([name]) => SERVICE_HEADERS.test(name)));
      if (authorization && headers.authorization) headers.authorization = authorization;
      const options = { method: request.method(), headers, body: request.postData() ?? undefined };
      return JSON.stringify([request.url(), options]);
    }),
  );
  // What the client had to ask twice is needed once.
  const needed = [...new Set(calls)].join(",");
  return `<!doctype html><body><script>
    Promise.all([${needed}].map(([url, options]) => fetch(url, options).then((answer) => answer.text(), String)))
      .then((texts) => document.body.append(Object.assign(document.createElement("p"), { textContent: texts.join("").slice(0, 300) })));
  </script>`;
}

/** Time and bytes until the first post shows, beside a page that does nothing but the same requests. */
export async function measureFirstPost(
  bench: Bench,
  { path = "/", selector, isService }: FirstPost,
): Promise<Measure[]> {
  const times: { client: number[]; bare: number[] } = { client: [], bare: [] };
  const bytes = { client: 0, bare: 0 };
  for (let round = 0; round < ROUNDS; round++) {
    const context = await bench.openContext();
    const page = await context.newPage();
    const requests: Request[] = [];
    page.on("request", (request) => {
      if (isService(request)) requests.push(request);
    });
    const session = await context.newCDPSession(page);
    bytes.client = await countBytes(session, async () => {
      times.client.push(await timeUntil(page, path, selector));
    });
    const barePage = await writeBarePage(requests);
    await context.close();
    await withBarePage(barePage, async (address) => {
      const bareContext = await bench.openContext();
      const bare = await bareContext.newPage();
      const bareSession = await bareContext.newCDPSession(bare);
      bytes.bare = await countBytes(bareSession, async () => {
        times.bare.push(await timeUntil(bare, address, "p"));
      });
      await bareContext.close();
    });
  }
  return [
    { name: "time to the first post", client: median(times.client), bare: median(times.bare), unit: "ms" },
    { name: "bytes until the first post", client: bytes.client / 1024, bare: bytes.bare / 1024, unit: "KB" },
  ];
}

/** The same on a slow phone and line, at the first visit and at the next one. */
export async function measureSlowVisits(
  bench: Bench,
  { path = "/", selector, isService, authorization }: FirstPost,
): Promise<Measure[]> {
  const cold: { client: number[]; bare: number[] } = { client: [], bare: [] };
  const warm: { client: number[]; bare: number[] } = { client: [], bare: [] };
  for (let round = 0; round < SLOW_ROUNDS; round++) {
    const context = await bench.openContext();
    const requests: Request[] = [];
    const first = await openSlowPage(context);
    first.on("request", (request) => {
      if (isService(request)) requests.push(request);
    });
    cold.client.push(await timeUntil(first, path, selector));
    const barePage = await writeBarePage(requests, authorization);
    // What comes after the first post is kept by the browser too.
    await first.waitForLoadState("networkidle");
    await first.close();
    warm.client.push(await timeUntil(await openSlowPage(context), path, selector));
    await context.close();
    await withBarePage(barePage, async (address) => {
      const bareContext = await bench.openContext();
      cold.bare.push(await timeUntil(await openSlowPage(bareContext), address, "p"));
      warm.bare.push(await timeUntil(await openSlowPage(bareContext), address, "p"));
      await bareContext.close();
    });
  }
  return [
    { name: "first visit on a slow line", client: median(cold.client), bare: median(cold.bare), unit: "ms" },
    { name: "next visit on a slow line", client: median(warm.client), bare: median(warm.bare), unit: "ms" },
  ];
}

interface ScrollOptions {
  /** Finds the column that scrolls, where it isn't the page. */
  column?: string;
  frameCount?: number;
  /** The share of frames that are quicker than the answer. */
  quickShare?: number;
  /** Pixels a frame, less than 0 for up. */
  step?: number;
}

/** How long one frame in twenty takes or longer while the page scrolls by, in milliseconds. */
export function scrollThrough(
  page: Page,
  { column, frameCount = 240, quickShare = 0.95, step = 150 }: ScrollOptions = {},
): Promise<number> {
  return page.evaluate(
    async ({ selector, count, share, pixels }) => {
      const scroller = (selector && document.querySelector(selector)) || window;
      const frames: number[] = [];
      let last = performance.now();
      for (let frame = 0; frame < count; frame++) {
        scroller.scrollBy(0, pixels);
        await new Promise(requestAnimationFrame);
        const now = performance.now();
        frames.push(now - last);
        last = now;
      }
      return frames.sort((a, b) => a - b)[Math.floor(frames.length * share)] ?? 0;
    },
    { selector: column, count: frameCount, share: quickShare, pixels: step },
  );
}

/**
 * Memory after a walk through the client, beside that at its first screen. Each step opens another screen and waits for
 * it.
 */
export async function measureMemory(page: Page, steps: (() => Promise<unknown>)[]): Promise<Measure> {
  const session = await page.context().newCDPSession(page);
  const readMegabytes = async () => {
    await session.send("HeapProfiler.collectGarbage");
    const { usedSize } = await session.send("Runtime.getHeapUsage");
    return usedSize / 1024 / 1024;
  };
  const bare = await readMegabytes();
  for (const step of steps) await step();
  return { name: `memory after ${steps.length} screens`, client: await readMegabytes(), bare, unit: "MB" };
}
