/*
 * Reads and uses the home page as its visitors do: tabs and scroll positions, likes, blocks, the
 * composer, failing servers, lost connections and accounts in trouble. The helpers tab, posts,
 * scrollY and scrollTo are shared, and posts covers only the feed being shown, so its result
 * changes with the chosen tab. Tests that need altered answers or an altered browser open a plain
 * file first, set those up, and only then go to the home page. Expectations are mostly polled,
 * because the page catches up in its own time.
 */
import type { Page, Route } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { openClient } from "../../tools/flow.ts";
import type {} from "../core/router.ts";
import type {} from "../startup/pageState.ts";
import { deleteNewestRecord, openPostInView, writePost } from "./posts.ts";

const tab = (page: Page, name: string) => page.getByRole("tab", { name, exact: true });
/**
 * Feeds that aren't chosen carry the hidden attribute and are left out, as is whatever lies
 * outside the visible page.
 */
const posts = (page: Page) => page.locator(".page-visible .feed-container:not([hidden]) .feed-item");
const scrollY = (page: Page) => page.evaluate(() => window.scrollY);

/** As soon as the client has put the page where it belongs and the posts, no longer their outlines, reach that far. */
async function scrollTo(page: Page, top: number): Promise<void> {
  // This function is sent to the browser as text, so it can use only its argument and the page's
  // own globals. It returns where the page really ended up, since a browser stops at the end of a
  // page that is too short.
  const scroll = async (offset: number) => {
    await new Promise(requestAnimationFrame);
    window.scrollTo(0, offset);
    return window.scrollY;
  };
  // Scrolling is repeated until the position is exactly the one asked for. A page that is still
  // 700 pixels short of it is simply tried again.
  await expect.poll(() => page.evaluate(scroll, top)).toBe(top);
}

test("every tab and the page itself stay where the reader left them", async () => {
  const page = await openClient({ account: "marta" });
  // With nine posts in the document the page should be long enough to be scrolled by 1000 pixels.
  await posts(page).nth(8).waitFor({ state: "attached" });
  await scrollTo(page, 1000);
  await tab(page, "What's Hot").click();
  await posts(page).first().waitFor();
  // A tab opened for the first time starts at the top and doesn't take over the 1000 of the one
  // before.
  await expect.poll(() => scrollY(page)).toBe(0);
  await scrollTo(page, 500);
  await tab(page, "Following").click();
  await expect.poll(() => scrollY(page)).toBe(1000);

  await openPostInView(page);
  await page.goBack();
  await expect.poll(() => scrollY(page)).toBe(1000);

  // Chosen beside another page, a feed shows at its own place.
  await page.getByRole("link", { name: "Search" }).click();
  await page.locator("pinned-feeds-pane").getByText("What's Hot").click();
  await tab(page, "What's Hot").and(page.locator("[aria-selected=true]")).waitFor();
  // This is where the feed was left before the timeline was chosen again, not the timeline's 1000.
  await expect.poll(() => scrollY(page)).toBe(500);
  await page.reload();
  await tab(page, "What's Hot").and(page.locator("[aria-selected=true]")).waitFor();
});

test("the timeline goes on to its end", async () => {
  const page = await openClient({ account: "marta" });
  await posts(page).first().waitFor();
  const end = page.getByText("End of feed").first();
  await expect
    .poll(async () => {
      // The bottom moves down whenever posts are added, so its height is read anew at each round.
      await page.evaluate(() => window.scrollTo(0, document.documentElement.scrollHeight));
      return end.isVisible();
    })
    .toBe(true);
  // An end that is announced too early would pass the poll above, but not this count.
  expect(await posts(page).count()).toBeGreaterThan(80);
});

test("a page that is only read has nothing to draw", async () => {
  // Motion is explicitly allowed, so that an animation that never rests would show up in the
  // count.
  const page = await openClient({ account: "marta", context: { reducedMotion: "no-preference" } });
  // The number of style calculations comes through the browser's DevTools protocol, which
  // Playwright offers for Chromium only.
  const session = await page.context().newCDPSession(page);
  await session.send("Performance.enable");
  const countStyles = async () => {
    const { metrics } = await session.send("Performance.getMetrics");
    return metrics.find(({ name }) => name === "RecalcStyleCount")?.value ?? 0;
  };
  // The spinner at the feed's end has to be in the document first, or a quiet page would say
  // nothing about it.
  await page.locator(".feed-end .spinner").first().waitFor({ state: "attached" });
  const countFrames = async () => {
    const before = await countStyles();
    await page.waitForTimeout(1000);
    // The browser counts from the start of the page, so only the difference over one second tells
    // what happens now.
    return (await countStyles()) - before;
  };
  // The page may still be settling at first, so seconds are measured until one is quiet. Something
  // redrawn at 60 frames a second would stay far above 3.
  await expect.poll(countFrames).toBeLessThan(3);
});

test("a feed that fails says so, and leaves the others alone", async () => {
  const page = await openClient({ account: "marta", path: "/version.json" });
  // The server does answer here, with an error of its own. That is a different case from a request
  // that is cut off and never answered.
  const fail = (route: Route) => route.fulfill({ status: 502, json: { error: "UpstreamFailure" } });
  await page.route("**/app.bsky.feed.getFeed?*", fail);
  // Nor does the timeline need the reader's own profile.
  await page.route("**/app.bsky.actor.getProfile?*", fail);
  await page.goto("/");
  await posts(page).first().waitFor();
  await tab(page, "What's Hot").click();
  await page.getByText("An issue occurred when contacting the feed server.").first().waitFor();
  await tab(page, "Following").click();
  await posts(page).first().waitFor();
});

test("without the tabs the page says so", async () => {
  const page = await openClient({ account: "marta", path: "/version.json" });
  await page.route("**/app.bsky.actor.getPreferences", (route) => route.abort());
  await page.goto("/");
  await page.getByText("Error loading feeds").waitFor();
  await page.unroute("**/app.bsky.actor.getPreferences");
  await page.getByRole("button", { name: "Try again" }).first().click();
  await posts(page).first().waitFor();
});

test("a like shows at once, lasts, and can be taken back as fast as it was given", async () => {
  const text = "Found: one whistle. Nobody came.";
  await writePost("ines", text);
  const page = await openClient({ account: "ines" });
  // The state is part of the lookup, so a click waits until the one before it has shown its
  // effect. The three clicks go from off to on, off and on again, and the like must last.
  const like = (shown: Page, pressed: boolean) =>
    posts(shown).filter({ hasText: text }).first().getByRole("button", { name: /^Like/, pressed });
  await like(page, false).click();
  await like(page, true).click();
  await like(page, false).click();
  await like(page, true).waitFor();
  // Looked at from another page: a reload of this one could cut off what is still being written.
  const later = await page.context().newPage();
  await expect
    .poll(async () => {
      await later.goto("/");
      // isVisible answers at once, so one of the two states has to be there before it is asked.
      await like(later, false).or(like(later, true)).waitFor();
      return like(later, true).isVisible();
    })
    .toBe(true);
  expect(await like(page, true).isVisible()).toBe(true);
});

test("visitors read the network's popular posts, and are greeted once", async () => {
  const page = await openClient();
  await page.getByRole("button", { name: "Explore" }).click();
  await posts(page).first().waitFor();
  expect(await page.getByRole("tab").count()).toBe(1);
  expect(await page.getByRole("button", { name: "New post" }).count()).toBe(0);
  await page.reload();
  await posts(page).first().waitFor();
  // The greeting was answered before the reload, so no dialog may be open after it.
  expect(await page.locator("dialog[open]").count()).toBe(0);
});

test("an address asks for a new post, and leaving asks before the text is lost", async () => {
  const page = await openClient({ account: "hana", path: "/search" });
  await page.goto("/intent/compose?text=a%20lighthouse");
  const field = page.locator("post-composer [contenteditable]").first();
  await expect.poll(() => field.textContent()).toBe("a lighthouse");
  // The keys go to whatever has the focus. The words only end up behind the given text if the
  // composer took the focus by itself, with the caret at the end.
  await page.keyboard.type(" that holds grudges");
  expect(new URL(page.url()).pathname).toBe("/");
  // Back asks for the page under this name.
  expect(await page.evaluate(() => window.router.currentPath)).toBe("/");
  await page.evaluate(() => window.router.go("/feeds"));
  await page
    .getByText(/discard|save/i)
    .first()
    .waitFor();
  // Escape closes the question without choosing an answer. The composer must still hold the whole
  // text, and the page must not have been left.
  await page.keyboard.press("Escape");
  await expect.poll(() => field.textContent()).toBe("a lighthouse that holds grudges");
});

test("leaving from a menu or the drawer keeps the reader's place", async () => {
  const viewport = { width: 390, height: 844 };
  const page = await openClient({ account: "hana", viewport, path: "/?from=elsewhere" });
  await posts(page).nth(8).waitFor({ state: "attached" });
  await scrollTo(page, 1000);
  await page.evaluate(() => {
    const buttons = document.querySelectorAll<HTMLElement>(".page-visible .more-button");
    // Having scrolled, the reader has the first posts above the window, so a button further down
    // than 100 pixels is taken. It is clicked from within the page because Playwright's own click
    // may scroll first and so spoil the position.
    [...buttons].find((button) => button.getBoundingClientRect().top > 100)?.click();
  });
  await page.locator("dialog[open]").waitFor();
  // The menu is still open when the page is left, and that must not cost the place that is
  // remembered.
  await page.evaluate(() => window.router.go("/feeds"));
  await page.goBack();
  await expect.poll(() => scrollY(page)).toBe(1000);
  await page.getByRole("button", { name: "Menu", exact: true }).click();
  await page.locator("dialog[open]").getByRole("link", { name: "Settings" }).click();
  await page.waitForURL("**/settings");
  await page.goBack();
  await expect.poll(() => scrollY(page)).toBe(1000);
});

test("without a connection nothing pretends to have worked, and all works again with one", async () => {
  const page = await openClient({ account: "devika" });
  const like = posts(page).locator(".like-button:not(.active)").first();
  await like.waitFor();
  // Modules that are loaded later couldn't be fetched any more once the connection is gone.
  await page.waitForFunction(() => globalThis.hasAllModules);
  await page.context().setOffline(true);
  await like.click();
  await page.getByText("Failed to like post").waitFor();
  const count = await posts(page).count();
  await page.getByRole("link", { name: "Home" }).click();
  await page.getByText("You're offline.").first().waitFor({ state: "attached" });
  // Asking for the timeline again has failed, and the posts that were there must neither vanish
  // nor be doubled.
  expect(await posts(page).count()).toBe(count);
  await page.context().setOffline(false);
  // The first try can come before the network does; the next one follows by itself.
  await expect.poll(() => page.getByText("You're offline.").count()).toBe(0);
});

test("whoever is blocked is gone from the timeline at once", async () => {
  const page = await openClient({ account: "mei" });
  // Posts that mention the reader's own handle are passed over, since nobody can block themselves.
  const post = posts(page).filter({ hasNotText: "@mei.test" }).nth(8);
  await post.waitFor({ state: "attached" });
  // Not that of a quoted post.
  const handles = ".post-right > .post-header-text .post-author-handle";
  const handle = (await post.locator(handles).last().textContent()) ?? "";
  // A locator is looked up anew at each use, so the same one finds the author's posts now and
  // shows later that none are left.
  const theirs = posts(page).filter({ has: page.locator(handles, { hasText: handle }) });
  // One item can hold several posts. The handle above was taken from the last of them, so the menu
  // must be the last one as well.
  await post.locator(".more-button").last().click();
  await page.getByText("Block account").click();
  await page.locator("dialog[open]").getByRole("button", { name: "Block" }).click();
  await page.getByText("Account blocked").waitFor();
  // Registered only once the block is confirmed. Had blocking failed, deleting the newest record
  // could remove a different one.
  onTestFinished(() => deleteNewestRecord("mei", "app.bsky.graph.block"));
  await expect.poll(() => theirs.allTextContents()).toEqual([]);
});

test("a client opened in a hidden tab shows its posts once it is looked at", async () => {
  const page = await openClient({ account: "reem", path: "/version.json" });
  // What a browser does with a tab behind others: no frames, and a hidden document.
  await page.addInitScript(() => {
    const waiting: FrameRequestCallback[] = [];
    const request = window.requestAnimationFrame.bind(window);
    let isHidden = true;
    // While the tab counts as hidden, callbacks are only collected, as a browser gives such a tab
    // no frames. The list's new length is returned as the number of the request.
    window.requestAnimationFrame = (callback) => (isHidden ? waiting.push(callback) : request(callback));
    // Getters are used so that both properties follow the one flag when it changes.
    Object.defineProperty(document, "hidden", { get: () => isHidden, configurable: true });
    Object.defineProperty(document, "visibilityState", { get: () => (isHidden ? "hidden" : "visible") });
    window.addEventListener("look-at-tab", () => {
      // The flag changes first, so that listeners to the event find a visible document and get
      // real frames. The callbacks held back until then follow, and splice empties their list so
      // that none runs twice.
      isHidden = false;
      document.dispatchEvent(new Event("visibilitychange"));
      for (const callback of waiting.splice(0)) request(callback);
    });
  });
  const timeline = page.waitForResponse("**/app.bsky.feed.getTimeline?*");
  await page.goto("/");
  await timeline;
  // It would look again at the next frame, and there is none.
  await page.waitForFunction(() => globalThis.hasLoaded === true, undefined, { polling: 100 });
  // Waiting for a frame that doesn't come must not be mistaken for a failed start.
  expect(await page.getByText("There was an error loading the app.").count()).toBe(0);
  await page.evaluate(() => window.dispatchEvent(new Event("look-at-tab")));
  await posts(page).first().waitFor();
});

test.each([
  ["lotte", "Your account is deactivated."],
  ["vasko", "Your account has been suspended."],
])("%s, whom nobody sees any more, reads why and can still open the composer", async (account, reason) => {
  const page = await openClient({ account });
  await page.getByText(reason).waitFor();
  // The page may hold more than one such button, and one that isn't visible couldn't be clicked.
  await page.getByRole("button", { name: "New Post" }).filter({ visible: true }).first().click();
  await page.locator("post-composer").getByRole("textbox").waitFor();
});

test("somebody who has moved to another server reads that it takes a new sign-in", async () => {
  const page = await openClient({ account: "marta", path: "/version.json" });
  // The app's requests are refused as if their signatures were wrong, which by itself doesn't yet
  // tell of a move.
  await page.route("**/app.bsky.*", (route) =>
    route.fulfill({ status: 401, json: { error: "BadJwtSignature" } }),
  );
  // The colons of the DID appear encoded in the address, hence the %3A. The real document is
  // fetched and only the endpoint of its first service is changed, so it now names another server
  // than the one signed in to.
  await page.route("**/did%3Aplc%3A*", async (route) => {
    const document = await (await route.fetch()).json();
    document.service[0].serviceEndpoint = "https://new-home.example";
    await route.fulfill({ json: document });
  });
  await page.goto("/");
  await page.getByText("Your account has moved to another server.").waitFor();
});
