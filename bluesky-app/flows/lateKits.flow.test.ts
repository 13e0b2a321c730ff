import { expect, test, vi } from "vitest";
import { openClient } from "../../tools/flow.ts";

test("what could not be fetched while the network was away comes at the next try", async () => {
  const page = await openClient({ account: "marta", path: "/" });
  let isAway = true;
  const refused: string[] = [];
  await page.route(/emoji-picker-element/, (route) => {
    if (!isAway) return route.continue();
    refused.push(route.request().url());
    return route.abort();
  });
  await page.reload();
  await page.getByRole("button", { name: "New Post" }).first().click();
  const emojiButton = page.locator("post-composer").getByRole("button", { name: /emoji/i }).first();
  await emojiButton.click();
  await expect.poll(() => refused.length).toBeGreaterThan(0);
  isAway = false;
  await page.keyboard.press("Escape");
  await emojiButton.click();
  await page.locator("emoji-picker").waitFor();
  expect(await page.locator("post-composer").count()).toBe(1);
});

test("what is opened before its styles have come waits for them, also when they got lost at first", async () => {
  const page = await openClient({ account: "marta", path: "/settings" });
  // After five seconds the client would open it plain, and a busy machine needs longer for what follows.
  await page.addInitScript(() => {
    const start = window.setTimeout.bind(window);
    const startLater = (run: () => void, delayMs?: number) => start(run, delayMs === 5000 ? 1e9 : delayMs);
    window.setTimeout = startLater as typeof window.setTimeout;
  });
  let refused = 0;
  let sendStyles = () => {};
  const areWanted = new Promise<void>((done) => {
    sendStyles = done;
  });
  await page.route(/\/styles\/later/, async (route) => {
    refused += 1;
    if (refused === 1) return route.abort();
    await areWanted;
    return route.continue();
  });
  await page.goto("/");
  await page.getByRole("button", { name: "Share" }).first().click();
  await expect.poll(() => refused).toBe(1);
  await page.evaluate(() => window.dispatchEvent(new Event("online")));
  await expect.poll(() => refused).toBe(2);
  const menu = page.locator("context-menu dialog");
  expect(await menu.count()).toBe(0);
  sendStyles();
  await menu.waitFor();
  expect((await menu.boundingBox())?.width).toBeLessThan(400);
});

test("a page shows that it is coming while its styles are on their way", async () => {
  const page = await openClient({ account: "marta", path: "/settings" });
  let areAskedFor = false;
  await page.route(/\/styles\/later/, () => {
    areAskedFor = true;
  });
  await page.goto("/notifications", { waitUntil: "commit" });
  await expect
    .poll(() => page.evaluate(() => performance.getEntriesByType("paint").length))
    .toBeGreaterThan(0);
  await expect.poll(() => areAskedFor).toBe(true);
  // As long as one of these is on its way Safari draws nothing new.
  expect(await page.locator("link[rel=stylesheet]").count()).toBe(0);
});

test("the side column of a profile doesn't wait for tabs that nobody has opened", async () => {
  const page = await openClient({ account: "marta", path: "/settings" });
  // What loads only because the client has lost patience would come in some minutes.
  await page.addInitScript(() => {
    const now = performance.now.bind(performance);
    performance.now = () => now() / 100;
  });
  await page.goto("/profile");
  await page.getByRole("complementary").getByText("Trending").waitFor();
});

test("whoever presses while the network is away in the first second is told, and need only press again later", async () => {
  const page = await openClient({ account: "marta", path: "/settings" });
  let isAway = true;
  // What the first posts don't need is fetched ahead, and still on its way when the network goes.
  await page.route(/\/js\/|\/styles\/later/, (route) =>
    isAway && route.request().resourceType() !== "script" ? route.abort() : route.continue(),
  );
  await page.goto("/", { waitUntil: "commit" });
  const share = page.getByRole("button", { name: "Share" }).first();
  await share.waitFor();
  await page.context().setOffline(true);
  // A toast goes by itself.
  const toast = page.getByText("That didn't work.").waitFor();
  const iconWidth = page.locator(".toast-icon").evaluate((icon) => icon.getBoundingClientRect().width);
  await Promise.all([share.click(), toast]);
  expect(await iconWidth).toBeLessThan(40);
  isAway = false;
  await page.context().setOffline(false);
  // Code that was just coming when the network went takes the page along: then it takes another press.
  const menu = page.locator("context-menu dialog");
  const open = async () => {
    await share.click();
    await menu.waitFor({ timeout: 10_000 });
  };
  await vi.waitFor(open);
});

test("code that was missed once does its work when it comes after all", async () => {
  const page = await openClient({ account: "marta", path: "/settings" });
  await page.route(/\/(threadLoader|chatLoaders)-\w+\.js$/, (route) => route.abort());
  await page.goto("/messages");
  await page.locator(".convo-row").first().waitFor();
});

test("impatient presses open one menu", async () => {
  const page = await openClient({ account: "marta", path: "/settings" });
  let send = () => {};
  const isWanted = new Promise<void>((done) => {
    send = done;
  });
  await page.route(/\/postMenus-/, async (route) => {
    await isWanted;
    return route.continue();
  });
  await page.goto("/");
  const share = page.getByRole("button", { name: "Share" }).first();
  for (let press = 0; press < 3; press++) await share.click();
  send();
  const menus = page.locator("context-menu dialog[open]");
  await menus.first().waitFor();
  expect(await menus.count()).toBe(1);
});
