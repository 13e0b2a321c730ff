import { mkdir } from "node:fs/promises";
import { relative, resolve } from "node:path";
import { type Browser, type BrowserContextOptions, chromium, type Page } from "playwright-core";
import { inject, onTestFinished } from "vitest";
import type { RunningClient } from "./client.ts";
import { createSignedInStorage } from "./signIn.ts";

const results = resolve(import.meta.dirname, "../test-results");

let connection: Promise<Browser> | undefined;

function connectBrowser(): Promise<Browser> {
  connection ??= chromium.connect(inject("browserUrl"));
  return connection;
}

/** The client, the practice network and its accounts that the flows of this run use. */
export function getClient(): RunningClient {
  return inject("client");
}

export interface OpenOptions {
  /** A practice account's handle, or its first part; without it nobody is signed in. */
  account?: string;
  path?: string;
  viewport?: { width: number; height: number };
  colorScheme?: "light" | "dark";
  /** More of what a browser can pretend, such as `hasTouch` or `locale`. */
  context?: BrowserContextOptions;
}

async function saveScreenshot(page: Page, testName: string): Promise<void> {
  const path = resolve(results, `${testName.replace(/[^\p{L}\p{N}]+/gu, "-").slice(0, 100)}.png`);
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
  viewport = { width: 1280, height: 900 },
  colorScheme = "light",
  context: more = {},
}: OpenOptions = {}): Promise<Page> {
  const client = getClient();
  const browser = await connectBrowser();
  const context = await browser.newContext({
    baseURL: client.clientUrl,
    viewport,
    colorScheme,
    reducedMotion: "reduce",
    ...(account ? { storageState: await createSignedInStorage(client, account) } : {}),
    ...more,
  });
  context.setDefaultTimeout(10_000);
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
