import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";
import { findPost, linkTo, openPostInView, writePost } from "./posts.ts";

const QUESTION = "What did you finish reading this week?";
const mainPost = (page: Page) => page.locator(".page-visible .large-post");
const chains = (page: Page) => page.locator(".page-visible .post-thread-reply-chain");
const scrollY = (page: Page) => page.evaluate(() => window.scrollY);
const topBelowHeader = (page: Page) =>
  page.evaluate(() => {
    const find = (selector: string) =>
      document.querySelector(`.page-visible ${selector}`)?.getBoundingClientRect();
    return Math.abs(Math.round((find(".large-post")?.top ?? 0) - (find(".header")?.bottom ?? 0)));
  });

test("two hundred replies: back from one of them stands where the reader was", async () => {
  const page = await openClient({ account: "jonas", path: await findPost("kettle", QUESTION) });
  await chains(page).nth(100).waitFor({ state: "attached" });
  await page.mouse.move(600, 450);
  await page.mouse.wheel(0, 100);
  await expect.poll(() => scrollY(page)).toBe(100);
  await page.evaluate(() => window.scrollTo(0, 6000));
  await expect.poll(() => scrollY(page)).toBe(6000);
  await openPostInView(page);
  // The question is above the reply, and out of sight.
  await page.getByText(QUESTION).last().waitFor({ state: "attached" });
  await expect.poll(() => topBelowHeader(page)).toBe(0);
  await mainPost(page)
    .getByRole("button", { name: /^Reply/ })
    .click();
  await page.keyboard.type("Not this one");
  await page.goBack();
  await page.getByRole("button", { name: "Discard" }).click();
  await page.locator("post-composer").waitFor({ state: "detached" });
  await page.goBack();
  await expect.poll(() => scrollY(page)).toBe(6000);
  await page.goForward();
  await mainPost(page).waitFor();
});

test("a post deep in a short thread stands right under the header, also when it comes from a feed", async () => {
  const path = await findPost("ferry", "We know, Jonas.");
  const page = await openClient({ account: "jonas", path });
  await mainPost(page).getByText("We know, Jonas.").waitFor();
  await expect.poll(() => scrollY(page)).toBeGreaterThan(500);
  await expect.poll(() => topBelowHeader(page)).toBe(0);
  await page.goto("/profile/ferry.test");
  await page.goto(path);
  await expect.poll(() => topBelowHeader(page)).toBe(0);
});

test("scrolling while the thread loads keeps the reader where they are", async () => {
  const page = await openClient({ account: "jonas", path: "/feeds" });
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  await page.route("**/app.bsky.feed.getPostThread?*", async (route) => {
    await released;
    await route.continue();
  });
  await page.goto(await findPost("ferry", "We know, Jonas."));
  await page.locator(".page-visible .post-skeleton").first().waitFor();
  await page.mouse.wheel(0, 1);
  release();
  await mainPost(page).waitFor();
  await page.evaluate(
    () => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))),
  );
  expect(await scrollY(page)).toBeLessThan(100);
});

test("what cannot be loaded says why, and loads again", async () => {
  const page = await openClient({ account: "jonas", path: "/profile/marta.test/post/3kaaaaaaaaaaa" });
  await page.getByText("Post not found").waitFor();
  await page.route("**/app.bsky.feed.getPostThread?*", (route) => route.abort());
  await page.goto(await findPost("kettle", QUESTION));
  await page.getByText("Error loading thread").waitFor();
  await page.unroute("**/app.bsky.feed.getPostThread?*");
  await page.getByRole("button", { name: "Try again" }).click();
  await mainPost(page).getByText(QUESTION).waitFor();
});

test("visitors read threads, but nobody who wants to be read by signed-in people only", async () => {
  const page = await openClient({ path: await findPost("kettle", QUESTION) });
  await chains(page).first().waitFor();
  expect(await page.getByText("Write your reply").count()).toBe(0);
  expect(await page.getByText("Somebody quiet").count()).toBe(0);
  await page.goto(await findPost("quiet", ""));
  await mainPost(page).getByText("only to people who are signed in").waitFor();
  // Hardly anything stands below it, and still its parents make room.
  await expect.poll(() => topBelowHeader(page)).toBe(0);
});

test("one's own post is one's own before the profile has come", async () => {
  const { uri } = await writePost("tomas", "Mine from the start");
  const page = await openClient({ account: "tomas" });
  await page.route("**/app.bsky.actor.getProfile?*", () => {});
  await page.goto(linkTo(uri));
  await mainPost(page).locator(".more-button").click();
  await page.getByText("Delete post").waitFor();
  expect(await page.getByText("Block account").count()).toBe(0);
});

test("whoever goes on while a post is being deleted is not called back", async () => {
  const { uri } = await writePost("otto", "Lost: one stick. To be deleted.");
  const page = await openClient({ account: "otto", path: linkTo(uri) });
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  await page.route("**/com.atproto.repo.deleteRecord", async (route) => {
    await released;
    await route.continue();
  });
  await mainPost(page).locator(".more-button").click();
  await page.getByText("Delete post").click();
  await page.locator("dialog[open]").getByRole("button", { name: "Delete" }).click();
  await mainPost(page).locator(".post-author-name").click();
  await page.waitForURL("**/profile/otto.test");
  release();
  await page.getByText("Post deleted").waitFor();
  expect(new URL(page.url()).pathname).toBe("/profile/otto.test");
});

test("the reader's own reply comes first as soon as it is sent", async () => {
  const { uri } = await writePost("tomas", "Which gull looks most like a landlord?");
  const page = await openClient({ account: "tomas", path: linkTo(uri) });
  await page.getByText("Write your reply").click();
  await page.locator("post-composer [contenteditable]").first().fill("The second from the left.");
  await page.locator("post-composer").getByRole("button", { name: "Reply", exact: true }).click();
  await chains(page).first().getByText("The second from the left.").waitFor();
  await mainPost(page).getByRole("button", { name: "Reply, 1", exact: true }).waitFor();
  await page.reload();
  await chains(page).first().getByText("The second from the left.").waitFor();
});
