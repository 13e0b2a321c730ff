/*
 * Drives the view of a thread: between servers, by scrolling, keyboard and touch, and while
 * connections or answers are lost. Tests reach a post by its name in the practice network, either
 * as its own server has it or as the copy on the user's server. Counts and positions are read at
 * once, so tests poll them where the page may still be changing. Where a request is expected,
 * waiting for it starts before the key or tap that causes it.
 */
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { PracticeControl } from "../../practice/control.ts";
import type { MastodonNetwork } from "../../practice/mastodon/index.ts";
import { getClient, openClient } from "../../tools/flow.ts";
import { actAs } from "./actAs.ts";

/** An origin of its own: the other flows notice nothing of what the server does to these. */
const HOST = "threads.localhost";

/** The client's page of a post that has a name in the practice network */
function getRoute(name: string): string {
  const { host, pathname } = new URL(getClient<MastodonNetwork>().urls.posts[name] ?? "");
  return `/#/${host}/s/${pathname.split("/").at(-1)}`;
}

const hero = (page: Page) => page.locator(".status-deck .hero");
/**
 * Counts what is on the page at this moment and doesn't wait for more.
 */
const countReplies = (page: Page) => page.locator(".status-deck .descendant .status").count();
const getTop = (page: Page, selector: string) =>
  page.locator(selector).evaluate((element) => element.scrollTop);

/** Opens the user's own server's copy of a post of another one. */
async function openOwnCopy(page: Page, name: string): Promise<void> {
  await page.goto(getRoute(name));
  await page.getByRole("button", { name: "Switch to my server" }).click();
  // The banner is gone once the user's own copy stands there; counting or pressing before that
  // would meet the other version.
  await page.locator(".post-status-banner").waitFor({ state: "detached" });
}

test("a post of another server: its own server knows replies that the user's doesn't", async () => {
  const page = await openClient({ account: "juno", hostName: HOST });
  await openOwnCopy(page, "night");
  const known = await countReplies(page);
  await page.locator(".thread-head").getByRole("button", { name: "More" }).click();
  await page.getByRole("menuitem", { name: /Switch to post's server/ }).click();
  // The margin rules out a few late arrivals: with 20 known replies, more than 60 have to appear.
  await expect.poll(() => countReplies(page)).toBeGreaterThan(known + 40);
});

test("two hundred replies: into one of them and back to the same place, and home to where one stood", async () => {
  const page = await openClient({ account: "amara", hostName: HOST });
  // Counting starts at 0, so this waits for ten posts, enough for the page to be scrolled and the
  // eighth to be picked.
  await page.locator("#home-page .timeline-item").nth(9).waitFor();
  await page.locator("#home-page").evaluate((element) => element.scrollTo(0, 700));
  // What stands above may change its height meanwhile; what one reads doesn't move.
  const href = await page.locator("#home-page .timeline-item").nth(7).getAttribute("href");
  // Finds the post by its address, because its number in the list changes when others come in
  // above it. The result is its distance from the top of the window.
  const getPlace = async () =>
    (await page.locator(`#home-page .timeline-item[href="${href}"]`).first().boundingBox())?.y ?? 0;
  const placeBefore = await getPlace();
  await page.goto(getRoute("night"));
  await expect.poll(() => countReplies(page)).toBeGreaterThan(100);

  const deck = page.locator(".status-deck");
  await deck.evaluate((element) => element.scrollTo(0, 3000));
  await page.locator(".thread-place").getByText("amara").waitFor();
  await page.locator(".status-deck .descendant .time").nth(30).click();
  // Measured after the click, because clicking may itself scroll the post into view.
  const threadTop = await getTop(page, ".status-deck");
  await page.getByRole("menuitem", { name: /View post by/ }).click();
  await page.locator(".status-deck .ancestor").first().waitFor();
  await page.locator(".thread-head").getByRole("button", { name: "Back" }).click();
  // Heights may still settle, so a difference below 60 pixels passes: 3000 before and 3040 after
  // will do.
  await expect.poll(async () => Math.abs((await getTop(page, ".status-deck")) - threadTop)).toBeLessThan(60);

  await page.locator(".thread-head").getByRole("link", { name: "Close" }).click();
  await deck.waitFor({ state: "detached" });
  await expect.poll(async () => Math.abs((await getPlace()) - placeBefore)).toBeLessThan(20);
});

test("by keyboard alone: down the timeline, into a post, like it, along its thread and back", async () => {
  const page = await openClient({ account: "juno", hostName: HOST, path: getRoute("horn3") });
  await page.locator(".ancestor").first().waitFor();
  // Matches liking and taking it back, since the post may already be liked in the practice
  // network.
  const liking = page.waitForRequest(/\/(un)?favourite$/);
  await page.keyboard.press("j");
  await page.keyboard.press("l");
  await liking;
  await page.keyboard.press("j");
  await expect
    .poll(() => page.evaluate(() => document.activeElement?.closest("li")?.className))
    .toContain("descendant");
  await page.keyboard.press("Escape");
  await page.locator(".status-deck").waitFor({ state: "detached" });
  await page.locator("#home-page .timeline-item").first().waitFor();
  await page.keyboard.press("j");
  await page.keyboard.press("j");
  const head = await page.locator("#home-page .deck-head").boundingBox();
  // Looked up anew at each use, so after another key it stands for whichever post then has the
  // focus. That is why the address is stored below before the post is opened.
  const marked = page.locator("#home-page .timeline-item:focus");
  // Nothing of it is covered.
  expect((await marked.boundingBox())?.y).toBeGreaterThanOrEqual((head?.height ?? 0) - 1);
  const opened = await marked.getAttribute("href");
  await page.keyboard.press("Enter");
  await hero(page).waitFor();
  const marking = page.waitForRequest(/\/(un)?bookmark$/);
  await page.keyboard.press("d");
  await marking;
  await page.keyboard.press("Backspace");
  await page.locator(".status-deck").waitFor({ state: "detached" });
  // The page, or the post itself where it had the focus when it was opened
  await page.locator("#home-page:focus, #home-page :focus").waitFor();
  // On goes the reader, and not to the same post again.
  await page.keyboard.press("j");
  expect(await marked.getAttribute("href")).not.toBe(opened);
  await page.keyboard.press("k");
  expect(await marked.getAttribute("href")).toBe(opened);
});

test("a post opened while the connection is lost shows what is known, and its replies once it is back", async () => {
  const page = await openClient({ account: "juno", hostName: HOST, path: getRoute("harbourpoll") });
  await page.locator(".descendant").first().waitFor();
  await page.context().setOffline(true);
  await page.locator(".thread-head").getByRole("button", { name: "More" }).click();
  await page.getByRole("menuitem", { name: "Refresh" }).click();
  await page.getByText("Unable to load replies.").waitFor();
  // A refresh that fails must not take away the replies that were already there.
  expect(await countReplies(page)).toBeGreaterThan(0);
  await page.context().setOffline(false);
  // Nothing is pressed here: the client has to ask again by itself once the connection is back.
  await page.getByText("Unable to load replies.").waitFor({ state: "detached" });
  await hero(page).getByText("The new ferry needs a name.").waitFor();
});

test("a vote counts although its answer is lost, and is there after a reload", async () => {
  const control = new PracticeControl(getClient<MastodonNetwork>().urls.first);
  // Registered before the rule is set, so it is lifted even if the test fails halfway.
  onTestFinished(() => control.clear());
  const poll = { options: ["Yes", "Yes, please"], expires_in: 3600 };
  const { id } = await actAs("oda", "statuses", { status: "Tea?", poll });
  const page = await openClient({ account: "juno", hostName: HOST, path: `/#/s/${id}` });
  await hero(page).getByLabel("Yes, please").check();
  await control.loseAnswer("/votes", {
    method: "POST",
    origin: getClient().clientUrl.replace("localhost", HOST),
  });
  await hero(page).getByRole("button", { name: "Vote" }).click();
  // The answer to the vote doesn't arrive, so the client has to learn in another way that it
  // counted.
  await hero(page).locator(".poll-result").getByRole("img", { name: "Voted" }).waitFor();
  await page.reload();
  await hero(page).locator(".poll-result").first().waitFor();
  // This count doesn't wait, which is sound only because the result has been waited for just
  // before.
  expect(await hero(page).locator(".poll form").count()).toBe(0);
});

test("an edited post shows each of its versions", async () => {
  const page = await openClient({ account: "juno", hostName: HOST, path: getRoute("mirrors") });
  await hero(page).locator(".edited").click();
  const versions = page.locator(".edit-versions > li");
  await expect.poll(() => versions.count()).toBe(3);
  // Three entries alone could be the same text three times over.
  expect(await versions.first().textContent()).not.toBe(await versions.last().textContent());
  await page.keyboard.press("Escape");
  await versions.first().waitFor({ state: "detached" });
  // Escape closes the list of versions and must leave the post beneath it open.
  await hero(page).waitFor();
});

test("a content warning opens where the user opened it and stays so", async () => {
  const page = await openClient({ account: "juno", hostName: HOST });
  await openOwnCopy(page, "spoiler");
  // Whoever opens a post wants to see it.
  await hero(page).getByRole("button", { name: "Show less" }).waitFor();
  await hero(page).getByRole("button", { name: "Show less" }).click();
  await hero(page).getByRole("button", { name: "Show content" }).waitFor();
  // While covered, the content can't be focused or clicked. The attribute has no value of its own,
  // so the check is whether it exists.
  expect(await hero(page).locator(".covered").first().getAttribute("inert")).not.toBeNull();
  await hero(page).getByRole("button", { name: "Show content" }).click();
  await page.locator(".thread-head").getByRole("link", { name: "Close" }).click();
  await hero(page).waitFor({ state: "detached" });
  // Past the copy that its own server has
  await page.evaluate(() => history.go(2));
  // Nobody presses the button this time: the choice made before closing has to have been
  // remembered.
  await hero(page).getByRole("button", { name: "Show less" }).waitFor();
});

test("a post in another language is read in the user's own", async () => {
  const page = await openClient({ account: "juno", hostName: HOST });
  await openOwnCopy(page, "kiln");
  await hero(page).getByText("Translate from Japanese").click();
  await hero(page).getByText("The kiln has finally cooled down.").waitFor();
});

test("by touch: a finger rests on a post, lifts, and two taps later the post is boosted", async () => {
  // Tapping needs a context with touch; without it the browser driver refuses.
  const page = await openClient({
    account: "juno",
    hostName: HOST,
    viewport: { width: 390, height: 800 },
    context: { hasTouch: true },
  });
  const text = page
    .locator("#home-page .timeline-item .content", { hasText: "Both engines running" })
    .first();
  await text.scrollIntoViewIfNeeded();
  const { x, y } = (await text.boundingBox()) ?? { x: 0, y: 0 };
  // The driver's own tap presses and lifts in one go. A finger that stays down has to be sent
  // through the DevTools protocol, which ties this test to Chromium.
  const devtools = await page.context().newCDPSession(page);
  // A little inside the text: with its corner at 16, 200 the finger rests at 56, 210.
  const touchPoints = [{ x: x + 40, y: y + 10 }];
  await devtools.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints });
  // The menu has to open while the finger is still down, as it is lifted only afterwards.
  await page.locator(".status-menu").waitFor();
  // The list names the fingers that still touch, so lifting the only one leaves it empty.
  await devtools.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
  await page.locator(".status-menu .menu-reblog").tap();
  const boosting = page.waitForRequest(/\/(un)?reblog$/);
  // Which of the two names the item has depends on whether the post is already boosted; either
  // sends a request that fits the pattern above.
  await page.getByRole("menuitem", { name: /^(Boost|Unboost)$/ }).tap();
  await boosting;
});
