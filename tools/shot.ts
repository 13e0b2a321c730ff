import { parseArgs } from "node:util";
import { chromium } from "playwright-core";
import { findChromium } from "./chromium.ts";
import { getClient } from "./clients.ts";
import { findRunning } from "./runningClients.ts";
import { createSignedInState } from "./signIn.ts";

const USAGE = `Takes a picture of a screen of a client that runs (npm start).
  npx tsx tools/shot.ts /path [out.png] [--client bluesky|mastodon|nostr] [--as name] [--width 390] [--height 844] [--dark] [--full]
                        [--wait "css selector"] [--click "css selector"] [--scroll 800]`;

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    client: { type: "string", default: "bluesky" },
    as: { type: "string" },
    width: { type: "string", default: "1280" },
    height: { type: "string", default: "900" },
    dark: { type: "boolean", default: false },
    full: { type: "boolean", default: false },
    wait: { type: "string" },
    click: { type: "string", multiple: true, default: [] },
    scroll: { type: "string" },
  },
});
const [path, out = "test-results/shot.png"] = positionals;
const client = getClient(values.client);
const running = await findRunning(client.name);
if (!path || !running) {
  console.error(
    path ? `${client.title} does not run here; start it with "npm start ${client.name}".` : USAGE,
  );
  process.exit(2);
}

const browser = await chromium.launch({ executablePath: await findChromium() });
try {
  const context = await browser.newContext({
    baseURL: running.clientUrl,
    viewport: { width: Number(values.width), height: Number(values.height) },
    colorScheme: values.dark ? "dark" : "light",
    hasTouch: Number(values.width) < 800,
    ...(values.as ? { storageState: await createSignedInState(client, running, values.as) } : {}),
  });
  const page = await context.newPage();
  page.on("console", (message) => {
    if (message.type() === "error" || message.type() === "warning") console.error(`[page] ${message.text()}`);
  });
  page.on("response", async (response) => {
    if (response.status() >= 400) console.error(`[page] ${response.status()} ${response.url()}`);
  });
  page.on("pageerror", (error) => console.error(`[page] ${error.stack ?? error.message}`));
  await page.goto(path);
  // Pages that keep asking for news never fall silent.
  await page.waitForLoadState("networkidle", { timeout: 5000 }).catch(() => {});
  if (values.wait) await page.waitForSelector(values.wait);
  for (const selector of values.click) {
    await page.click(selector);
    await page.waitForTimeout(600);
  }
  if (values.scroll) {
    await page.mouse.move(Number(values.width) / 2, 400);
    await page.mouse.wheel(0, Number(values.scroll));
    await page.waitForTimeout(600);
  }
  await page.screenshot({ path: out, fullPage: values.full });
  console.log(out);
} finally {
  await browser.close();
}
