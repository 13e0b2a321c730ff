import { mkdir } from "node:fs/promises";
import { relative, resolve } from "node:path";
import { type Browser, type BrowserContextOptions, chromium, type Page, type Route } from "playwright-core";
import { inject, onTestFinished } from "vitest";
import type { PracticeFacts } from "../practice/network.ts";
import { getClient as getDescription } from "./clients.ts";
import { moveMouseOn } from "./moveMouseOn.ts";
import { PATIENCE_MS } from "./patience.ts";
import type { RunningClient } from "./runningClients.ts";
import { createSignedInState } from "./signIn.ts";

const results = resolve(import.meta.dirname, "../test-results");

let connection: Promise<Browser> | undefined;

function connectBrowser(): Promise<Browser> {
  connection ??= chromium.connect(inject("browserUrl"));
  return connection;
}

/** The client, the practice network and its accounts that the flows of this run use. */
export function getClient<Network extends PracticeFacts = PracticeFacts>(): RunningClient<Network> {
  return JSON.parse(inject("running"));
}

export interface OpenOptions {
  /** A practice account's name, or its first part; without it nobody is signed in. */
  account?: string;
  path?: string;
  /**
   * Opens the client under another host name, and so from an origin of its own: any under "localhost", or one under
   * "home.arpa", where the browser offers only what it does on unsafe pages.
   */
  hostName?: string;
  viewport?: { width: number; height: number };
  colorScheme?: "light" | "dark";
  /** More of what a browser can pretend, such as `hasTouch` or `locale`. */
  context?: BrowserContextOptions;
}

async function saveScreenshot(page: Page, testName: string): Promise<void> {
  const name = testName.replace(/[^\p{L}\p{N}]+/gu, "-").slice(0, 100);
  const path = resolve(results, `${name}-${page.viewportSize()?.width}.png`);
  await mkdir(results, { recursive: true });
  await page.screenshot({ path });
  console.error(`Screenshot of "${testName}" at ${page.url()}: ${relative(process.cwd(), path)}`);
}

/**
 * Opens the client in a browser context of its own, which ends with the test. When the test fails, a screenshot
 * and what the page wrote to its console remain.
 */
export async function openClient({
  account,
  path = "/",
  hostName = "localhost",
  viewport = { width: 1280, height: 900 },
  colorScheme = "light",
  context: more = {},
}: OpenOptions = {}): Promise<Page> {
  const running = getClient();
  const origin = running.clientUrl.replace("localhost", hostName);
  const client = getDescription(inject("clientName"));
  const browser = await connectBrowser();
  const context = await browser.newContext({
    baseURL: origin,
    viewport,
    colorScheme,
    reducedMotion: "reduce",
    ...(account ? { storageState: await createSignedInState(client, running, account, origin) } : {}),
    ...more,
  });
  context.setDefaultTimeout(PATIENCE_MS);
  await context.addInitScript(moveMouseOn);
  const page = await context.newPage();
  const messages: string[] = [];
  page.on("console", (message) => {
    if (message.type() === "error" || message.type() === "warning") messages.push(message.text());
  });
  page.on("pageerror", (error) => messages.push(error.stack ?? error.message));
  onTestFinished(async ({ task }) => {
    if (task.result?.state === "fail") {
      await saveScreenshot(page, task.name).catch(() => {});
      if (messages.length > 0) console.error(`Console of the page:\n${messages.join("\n")}`);
    }
    await context.close();
  });
  await page.goto(path);
  return page;
}

/** Playwright's own `times` stops listening while the next request may be on its way, and that one then never ends. */
export async function routeOnce(
  page: Page,
  address: string,
  answer: (route: Route) => Promise<void>,
): Promise<void> {
  let isOver = false;
  await page.route(address, (route) => {
    if (isOver) return route.fallback();
    isOver = true;
    return answer(route);
  });
}
