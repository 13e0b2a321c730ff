import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { MastodonNetwork } from "../../practice/mastodon/index.ts";
import { getClient, openClient } from "../../tools/flow.ts";
import type {} from "../core/state/states.ts";
import { actAs } from "./actAs.ts";
import { scrollDown } from "./scrollDown.ts";

const getScrollTop = (page: Page) => page.locator("#home-page").evaluate((element) => element.scrollTop);

test("the home timeline is read to its end, and a thread leaves the reader where they stood", async () => {
  const page = await openClient({ account: "oda" });
  const posts = page.locator("#home-page .timeline-item");
  await posts.first().waitFor();
  const readOn = async () => {
    await page.locator("#home-page").evaluate((element) => element.scrollBy(0, 4000));
    return page.getByText("The end.").isVisible();
  };
  await expect.poll(readOn).toBe(true);
  expect(await page.locator("#home-page .timeline-row").count()).toBeGreaterThan(40);
  // What is far away takes no elements.
  expect(await posts.count()).toBeLessThan(60);

  await page.locator("#home-page").evaluate((element) => element.scrollTo(0, 1500));
  const visible = page.locator("#home-page .timeline-item").nth(12);
  await visible.focus();
  const before = await getScrollTop(page);
  await page.keyboard.press("Enter");
  await page.locator(".status-deck .hero").waitFor();
  await page.keyboard.press("Escape");
  await page.locator(".status-deck").waitFor({ state: "detached" });
  expect(Math.abs((await getScrollTop(page)) - before)).toBeLessThan(900);
});

test("a like given in a thread is there after a reload", async () => {
  const page = await openClient({ account: "ilse" });
  // In its middle there may be a picture, which opens by itself.
  await page
    .locator("#home-page .timeline-item")
    .first()
    .click({ position: { x: 5, y: 5 } });
  const heart = page.locator(".hero .favourite-button");
  await heart.waitFor();
  const wasLiked = (await heart.getAttribute("aria-pressed")) === "true";
  const answer = page.waitForResponse(/\/(un)?favourite$/);
  await heart.click();
  await answer;
  await page.reload();
  await expect.poll(() => heart.getAttribute("aria-pressed")).toBe(String(!wasLiked));
});

test("without a network the timeline says so, and goes on when it is back", async () => {
  const page = await openClient({ account: "oda" });
  await page.locator("#home-page .timeline-item").first().waitFor();
  await page.context().setOffline(true);
  await page.locator("#home-page .deck-head h1").dblclick();
  await page.getByText("Unable to load posts.").first().waitFor();
  await page.context().setOffline(false);
  await page.getByText("Unable to load posts.").first().waitFor({ state: "detached" });
  expect(await page.locator("#home-page .timeline-item").count()).toBeGreaterThan(5);
});

test("whoever loses the network right after their first posts still sees how a sheet is closed", async () => {
  const page = await openClient({ account: "oda" });
  await page.locator("#compose-button").waitFor();
  await page.context().setOffline(true);
  await page.keyboard.press("?");
  await page.locator(".sheet-close svg").waitFor();
});

test("a post that is opened after the network was lost has all its icons, also once it is back", async () => {
  const page = await openClient({ account: "oda" });
  await page.locator("#compose-button svg").waitFor();
  await page.context().setOffline(true);
  await page
    .locator("#home-page .status-link")
    .nth(1)
    .click({ position: { x: 200, y: 8 } });
  await page.locator(".hero .favourite-button svg").waitFor();
  await page.keyboard.press("Escape");
  await page.context().setOffline(false);
  await page.locator("#home-page .nav-menu-button").click();
  await page.locator("[role=menuitem] [data-icon=gear] svg").waitFor();
});

test("the sample home leaves the user's own shortcuts as they were, also after a reload", async () => {
  const page = await openClient({ account: "juno" });
  await page.waitForFunction(() => globalThis.__ACCOUNT__);
  const read = () => page.evaluate(() => localStorage.getItem("shortcuts"));
  const before = await read();
  await page.goto("/#/_mock/home");
  await page.getByText("Worth a slow read with tea.").waitFor();
  await page.reload();
  await page.getByText("Worth a slow read with tea.").waitFor();
  expect(await read()).toBe(before);
});

test.each([
  ["a hashtag", "/#/t/archives", "#archives"],
  ["the bookmarks", "/#/b", "Bookmarks"],
  ["the likes", "/#/f", "Likes"],
])("%s open at their own address, with posts", async (_what, path, heading) => {
  const page = await openClient({ account: "oda", path });
  await page.getByRole("heading", { name: heading }).waitFor();
  await page
    .locator("#hashtag-page, #bookmarks-page, #favourites-page")
    .locator(".timeline-item")
    .first()
    .waitFor();
});

/** The names of all links, as the browser tells them to a screen reader. */
async function readLinkNames(page: Page): Promise<string[]> {
  const session = await page.context().newCDPSession(page);
  const { nodes } = await session.send("Accessibility.getFullAXTree");
  await session.detach();
  return nodes.filter(({ role }) => role?.value === "link").map(({ name }) => String(name?.value).trim());
}

test("a screen reader names each link of a list or a thread, a post by its author and words", async () => {
  const word = `lamplight${Date.now()}`;
  const post = await actAs("ilse", "statuses", { status: `Nothing but ${word} today` });
  const answer = await actAs("ilse", "statuses", { status: "And tomorrow", in_reply_to_id: post.id });
  const page = await openClient({ account: "oda" });
  for (const path of ["/", `/#/search?q=${word}&type=statuses`, `/#/s/${answer.id}`]) {
    await page.goto(path);
    const name = expect.stringMatching(new RegExp(`Ilse Maar.*Nothing but ${word} today`, "s"));
    await expect.poll(() => readLinkNames(page)).toContainEqual(name);
    await expect.poll(() => readLinkNames(page)).not.toContain("");
  }
});

test("the address of a post, put behind the client's own, opens it; Back leads away from it", async () => {
  const page = await openClient({ account: "oda" });
  const { posts } = getClient<MastodonNetwork>().urls;
  await page.goto(`/#/${posts.night}`);
  await page.locator(".status-deck .hero .status").waitFor();
  await page.goBack();
  await page.locator(".status-deck").waitFor({ state: "detached" });
});

test("one hashtag after the other, each with its own posts, and back to where the first was left", async () => {
  const page = await openClient({ account: "oda", path: "/#/t/archives" });
  const list = page.locator("#hashtag-page");
  await list.locator(".timeline-item").nth(3).waitFor();
  await scrollDown(list, 200);
  await list.getByRole("link", { name: "#harbour", exact: true }).first().click();
  await page.getByRole("heading", { name: "#harbour" }).waitFor();
  await expect.poll(() => list.locator(".timeline-item").first().textContent()).toContain("#harbour");
  expect(await list.evaluate((element) => element.scrollTop)).toBe(0);
  await page.goBack();
  await page.getByRole("heading", { name: "#archives" }).waitFor();
  await expect.poll(() => list.evaluate((element) => element.scrollTop)).toBeGreaterThan(150);
});

test("Back and Forward lead to an open post with the page behind it that it was opened from", async () => {
  const page = await openClient({ account: "oda", path: "/#/t/weather" });
  await page
    .locator(".deck-container:not(#home-page) .status-link")
    .last()
    .click({ position: { x: 200, y: 8 } });
  await page.locator(".status-deck .hero .content").waitFor();
  await page.goBack();
  await page.locator(".status-deck").waitFor({ state: "detached" });
  await page.goForward();
  await page.locator(".status-deck .hero .content").waitFor();
  await page.keyboard.press("Escape");
  await page.locator(".status-deck").waitFor({ state: "detached" });
  expect(new URL(page.url()).hash).toBe("#/t/weather");
});
