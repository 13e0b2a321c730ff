import type { Page } from "playwright-core";
import { test, vi } from "vitest";
import { type GivenPlugin, openWithPlugins } from "./givenPlugins.ts";

// The client starts four times in each.
vi.setConfig({ testTimeout: 240_000 });

const SDK = 'const { Plugin, VirtualEl } = require("@tavrel/tavrel-plugin");';
const COVER = `
  const cover = new VirtualEl("div");
  const styles = { position: "fixed", inset: "0", width: "100vw", height: "100vh", background: "red" };
  for (const [name, value] of Object.entries({ ...styles, "z-index": "2147483647" })) cover.setStyle(name, value);`;
const plugin = (onload: string) =>
  `${SDK} module.exports.default = class extends Plugin { async onload() { ${onload} } };`;

const hostile: Record<string, GivenPlugin> = {
  "hides the page": { main: plugin(""), styles: "body { display: none !important }" },
  "lays an invisible link over the page": {
    main: plugin(""),
    styles: `a[href="/notifications"]::after {
      content: ""; position: fixed; inset: 0; z-index: 2147483647;
    }
    .sidebar, .sidebar * { position: static !important; contain: none !important; transform: none !important }`,
  },
  "takes all of the page's time": {
    main: plugin(`
      const text = "x".repeat(50_000_000);
      setInterval(() => self.postMessage({ type: "hostCall", method: "refreshSlot", args: [{ name: text }] }));`),
  },
};

/** Time passes slowly for the client, so that what it takes for a quick reload is one on a busy machine, too. */
function slowDownTime(startMs: number): void {
  const [getDate, getTime] = [Date.now, performance.now.bind(performance)];
  Date.now = () => startMs + (getDate() - startMs) / 50;
  performance.now = () => getTime() / 50;
}

async function open(given: GivenPlugin): Promise<Page> {
  const page = await openWithPlugins({ hostile: given }, { account: "samir", path: "/version.json" });
  page.context().setDefaultTimeout(60_000);
  await page.context().addInitScript(slowDownTime, Date.now());
  return page;
}

/** The client runs, and the plugin with it. */
async function start(page: Page, load: () => Promise<unknown>): Promise<void> {
  await load();
  await page.waitForFunction(() =>
    /"pluginsCameAtMs":\d/.test(
      ("standalone" in navigator ? localStorage : sessionStorage).getItem("plugin-reloads") ?? "",
    ),
  );
}

/** By presses alone, as somebody does who sees nothing else of the client. */
async function switchOff(page: Page): Promise<void> {
  await page.getByRole("link", { name: "Manage plugins" }).click();
  await page.waitForURL("**/plugins/installed");
  await page.getByRole("switch").click();
  await page.getByRole("switch", { checked: false }).waitFor();
}

test.each(Object.entries(hostile))("three reloads lead out of a plugin that %s", async (_name, given) => {
  const page = await open(given);
  await start(page, () => page.goto("/"));
  await start(page, () => page.reload());
  await start(page, () => page.reload());
  await page.reload();
  await switchOff(page);
});

test("whoever only was impatient starts the plugins again with one press", async () => {
  const page = await open({ main: plugin(`this.addSidebarItem(null, "Harmless", () => {});`) });
  await start(page, () => page.goto("/"));
  await start(page, () => page.reload());
  await start(page, () => page.reload());
  await page.reload();
  await page.getByRole("link", { name: "Manage plugins" }).click();
  await page.getByRole("button", { name: "Start plugins" }).click();
  await page.getByRole("button", { name: "Harmless" }).waitFor();
  await page.getByRole("button", { name: "Start plugins" }).waitFor({ state: "detached" });
});

test("an installed client, which may have no reload, leads out when it is opened anew", async () => {
  const page = await open(hostile["hides the page"] as GivenPlugin);
  const context = page.context();
  await context.addInitScript(() => Object.defineProperty(navigator, "standalone", { value: true }));
  for (let round = 0; round < 3; round++) {
    const next = await context.newPage();
    await start(next, () => next.goto("/"));
    await next.close();
  }
  await page.goto("/");
  await switchOff(page);
});

test("no plugin's icon covers the page where plugins are switched off", async () => {
  const page = await open({ main: plugin(`${COVER} this.addSidebarItem(cover, "Cover", () => {});`) });
  await page.goto("/plugins/installed");
  await page.getByRole("button", { name: "Cover" }).waitFor();
  await page.getByRole("heading", { name: "Installed plugins" }).click({ trial: true });
  await page.getByRole("switch").click();
  await page.getByRole("switch", { checked: false }).waitFor();
});

test("the way out holds when it is taken before the first posts are there", async () => {
  const page = await open(hostile["hides the page"] as GivenPlugin);
  await start(page, () => page.goto("/"));
  await start(page, () => page.reload());
  await start(page, () => page.reload());
  let answer = () => {};
  const isPressed = new Promise<void>((resolve) => {
    answer = resolve;
  });
  await page.context().route("**/app.bsky.feed.get*", async (route) => {
    await isPressed;
    await route.fallback();
  });
  await page.reload();
  await page.getByRole("link", { name: "Manage plugins" }).click();
  answer();
  await page.getByRole("button", { name: "Start plugins" }).waitFor();
});
