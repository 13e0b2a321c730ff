/*
 * Drives the client in a browser through lost, slow and failing connections. The tests check that
 * what was read stays in its place, that lists continue below it, and that content follows once
 * the line is back. The network goes away in two ways: the browser context's offline switch cuts
 * everything, while routes hold, refuse or rewrite chosen requests and let the rest through. The
 * helpers look inside the visible page, so that matches elsewhere in the document don't count.
 * Tests that go to another screen offline wait for the later modules first, since that screen's
 * code could not be fetched afterwards.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";
import { findPost, openPostInView } from "./posts.ts";

const shown = (page: Page) => page.locator(".page-visible");
/**
 * Hidden feed containers are left out, so counts and positions refer to the feed that is open.
 */
const posts = (page: Page) => shown(page).locator(".feed-container:not([hidden]) .feed-item");
/**
 * Taking the first match lets the text occur more than once without Playwright's strict mode
 * throwing. It also means that a count of this locator is 0 or 1.
 */
const offlineText = (page: Page) => shown(page).getByText("You're offline.").first();
const setOffline = (page: Page, isOffline: boolean) => page.context().setOffline(isOffline);

/**
 * Jumps in one step to the height that the document has at this moment. If the list grows
 * afterwards, the window is no longer at the end and the caller has to flick again.
 */
async function flickToEnd(page: Page): Promise<void> {
  await page.evaluate(() => window.scrollTo(0, document.documentElement.scrollHeight));
}

/** The modules of the other screens come once the first one stands. */
async function allModulesThere(page: Page): Promise<void> {
  await page.waitForFunction(() => {
    const template = document.getElementById("later-modules");
    const links = [...document.querySelectorAll<HTMLLinkElement>('link[rel="modulepreload"]')];
    // An entry that a script's fetch left behind doesn't count, so a module address known from
    // such a fetch alone is still waited for.
    const isFetched = ({ href }: HTMLLinkElement) =>
      performance
        .getEntriesByName(href)
        .some((entry) => "initiatorType" in entry && entry.initiatorType !== "fetch");
    // An empty list of links passes `every`, so the emptied template is what holds the wait back
    // until the links have been put into the document. Without the template the condition stays
    // false and the wait runs into its timeout.
    return (
      template instanceof HTMLTemplateElement && !template.content.firstElementChild && links.every(isFetched)
    );
  });
}

test("one flick down the timeline without a network takes nothing away, and the list goes on with it", async () => {
  const page = await openClient({ account: "marta" });
  // Positions start at 0, so this waits for thirteen posts. They need to be attached but not
  // visible, as most lie below the window.
  await posts(page).nth(12).waitFor({ state: "attached" });
  // Only then do her own reposts say "you".
  await page.locator(".sidebar-avatar .avatar").waitFor();
  await setOffline(page, true);
  const readFirst = async () => (await posts(page).allTextContents()).slice(0, 5);
  const texts = await readFirst();
  await expect
    .poll(async () => {
      // Posts that had arrived before the break can still lengthen the list, so each round flicks
      // again until the end of the list says that the client is offline.
      await flickToEnd(page);
      return offlineText(page).isVisible();
    })
    .toBe(true);
  // Far from the window only the height of a post stays.
  await page.evaluate(() => window.scrollTo(0, 0));
  // Polled, because the contents of the first posts may be put back a moment after the window
  // returns to them.
  await expect.poll(readFirst).toEqual(texts);
  await flickToEnd(page);
  // Both values are taken offline and after the last flick. The list must then grow through the
  // return of the network alone, without another scroll.
  const scrollY = await page.evaluate(() => window.scrollY);
  const count = await posts(page).count();
  await setOffline(page, false);
  await expect.poll(() => posts(page).count()).toBeGreaterThan(count);
  // While it goes on, what the list's end says is a line shorter.
  expect(Math.abs((await page.evaluate(() => window.scrollY)) - scrollY)).toBeLessThan(30);
  expect(await offlineText(page).count()).toBe(0);
});

test("the next notifications come below those that are read, also where a slow line shows their places first", async () => {
  const page = await openClient({ account: "marta", path: "/notifications" });
  const rows = shown(page).locator(".notification");
  await rows.nth(5).waitFor();
  let answer = () => {};
  // The promise runs its function at once, so `answer` already releases the held requests when the
  // route below is set up.
  const answered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  // Requests with a cursor are held here. The first page has none, and its rows have already
  // arrived.
  await page.route(/listNotifications.*cursor=/, async (route) => {
    await answered;
    await route.continue();
  });
  await flickToEnd(page);
  // Measured while the next page is still held back, so the comparison below spans exactly the
  // moment in which the real rows arrive.
  const count = await rows.count();
  const scrollY = await page.evaluate(() => window.scrollY);
  answer();
  await expect.poll(() => rows.count()).toBeGreaterThan(count);
  expect(await page.evaluate(() => window.scrollY)).toBe(scrollY);
});

test("after a break in the line the next notifications come below those that are read, too", async () => {
  const page = await openClient({ account: "marta", path: "/notifications" });
  const rows = shown(page).locator(".notification");
  await rows.nth(5).waitFor();
  await allModulesThere(page);
  await setOffline(page, true);
  await flickToEnd(page);
  await offlineText(page).waitFor();
  const count = await rows.count();
  // Follows the last row that was read by its index. With 30 rows read it is row 29, and it must
  // keep its place in the window when row 30 and later ones arrive.
  const readPlace = () => rows.nth(count - 1).evaluate((row) => row.getBoundingClientRect().top);
  const place = await readPlace();
  await setOffline(page, false);
  await expect.poll(() => rows.count()).toBeGreaterThan(count);
  // While it goes on, what the list's end says is a line shorter, and rows grow where the next ones name more people for them.
  expect(Math.abs((await readPlace()) - place)).toBeLessThan(100);
});

test("older conversations come below those that are read, also where a slow line shows their places first", async () => {
  const page = await openClient({ account: "marta", viewport: { width: 1280, height: 600 } });
  let answer = () => {};
  const answered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  // Makes three pages out of one answer: without a cursor the server's own conversations, for
  // "older" the same ones under other ids, and for "oldest" an empty page without a cursor, which
  // ends the list. The route is set before the messages are opened, so their first request passes
  // through it too.
  await page.route(/listConvos/, async (route) => {
    const { href, searchParams } = new URL(route.request().url());
    if (!searchParams.has("cursor")) {
      const response = await route.fetch();
      return route.fulfill({ response, json: { ...(await response.json()), cursor: "older" } });
    }
    if (searchParams.get("cursor") === "oldest") return route.fulfill({ json: { convos: [] } });
    await answered;
    // The server didn't give out this cursor, so it is cut from the address:
    // "?limit=20&cursor=older" is fetched as "?limit=20".
    const response = await route.fetch({ url: href.replace(/&?cursor=older/, "") });
    const { convos } = await response.json();
    for (const convo of convos) {
      // The suffix keeps the repeated conversations distinct from those of the first page, and the
      // early date makes them the older ones.
      convo.id += "-older";
      if (convo.lastMessage) convo.lastMessage.sentAt = "2020-01-01T00:00:00.000Z";
    }
    return route.fulfill({ response, json: { convos, cursor: "oldest" } });
  });
  await page.goto("/messages");
  const rows = shown(page).locator(".convo-item");
  await rows.nth(5).waitFor();
  await flickToEnd(page);
  const count = await rows.count();
  const scrollY = await page.evaluate(() => window.scrollY);
  answer();
  await expect.poll(() => rows.count()).toBeGreaterThan(count);
  expect(await page.evaluate(() => window.scrollY)).toBe(scrollY);
});

test("a page that is opened without a network says so, and comes with it", async () => {
  const page = await openClient({ account: "marta" });
  await posts(page).nth(8).waitFor({ state: "attached" });
  await allModulesThere(page);
  await setOffline(page, true);
  const profile = posts(page).locator(".post-author-handle").last();
  const handle = (await profile.textContent()) ?? "";
  await page.evaluate((path) => void window.router.go(path), `/profile/${handle.trim().slice(1)}`);
  await offlineText(page).waitFor();
  await shown(page).getByRole("button", { name: "Try again" }).first().click();
  await offlineText(page).waitFor();
  // Nobody presses "Try again" after this: the profile and its posts have to come by themselves.
  await setOffline(page, false);
  await shown(page).locator(".profile-card").getByText(handle.trim()).first().waitFor();
  await posts(page).first().waitFor();
});

test("what was read stays, also where somebody went on without a network", async () => {
  const page = await openClient({ account: "marta" });
  await posts(page).nth(8).waitFor({ state: "attached" });
  await allModulesThere(page);
  // A locator is looked up anew at each use, so it can be defined before the post is open.
  const text = shown(page).locator(".large-post .rich-text").first();
  await page.evaluate(() => window.scrollTo(0, 600));
  await setOffline(page, true);
  await openPostInView(page);
  await offlineText(page).waitFor();
  expect(await text.isVisible()).toBe(true);
  await setOffline(page, false);
  await expect.poll(() => offlineText(page).count()).toBe(0);

  await shown(page).locator(".large-post .post-author-handle").first().click();
  await shown(page).locator(".profile-tab-contents .feed-item").first().waitFor();
  await setOffline(page, true);
  await shown(page)
    .getByRole("link", { name: /followers/ })
    .first()
    .click();
  await offlineText(page).waitFor();
  // Still offline, so the profile's posts have to come from what the client has kept.
  await page.goBack();
  await shown(page).locator(".profile-tab-contents .feed-item").first().waitFor();
});

test("an address opened while no server answers stands in the client's frame, until one does", async () => {
  // Begins at a plain data file, so that the route below is in place before the client starts.
  const page = await openClient({ account: "marta", path: "/version.json" });
  // Refuses the calls to the servers while the client's own files still load. The offline switch
  // would stop those as well.
  await page.route("**/xrpc/**", (route) => route.abort());
  await page.goto("/profile/lars.test");
  await page.getByRole("link", { name: "Home" }).first().waitFor();
  await shown(page).getByRole("button", { name: "Try again" }).waitFor();
  expect(await page.getByText("There was an error loading the app.").count()).toBe(0);
  await page.unroute("**/xrpc/**");
  await posts(page).first().waitFor();
  // What the start asks for once has come as well.
  await page.getByRole("button", { name: "New Post" }).first().waitFor();
});

test("a post of a name that nobody has is not found", async () => {
  const path = "/profile/nobody-has-this.test/post/3kabc";
  const page = await openClient({ account: "marta", path });
  await shown(page).getByText("Post not found").waitFor();
  // Nor is it one that nobody likes.
  await page.goto(`${path}/likes`);
  await shown(page).getByText("Post not found").waitFor();
});

test("a film and pictures that met a moment without a network come when it is back", async () => {
  const path = await findPost("mei", "Fell off the same move");
  const page = await openClient({ account: "marta", path });
  let isAway = true;
  const refused: string[] = [];
  // The flag is read at each request, so one route first refuses playlists and avatars and later
  // lets them through.
  await page.route(/\.m3u8|\/img\/avatar/, (route) => {
    if (!isAway) return route.continue();
    refused.push(route.request().url());
    return route.abort("internetdisconnected");
  });
  await page.reload();
  await expect.poll(() => refused.some((address) => address.includes(".m3u8"))).toBe(true);
  const face = shown(page).locator(".large-post .avatar-image");
  await expect.poll(() => face.getAttribute("src")).toContain("fallback");
  await allModulesThere(page);
  isAway = false;
  const film = shown(page).locator("video");
  // The player gives up only after a try of its own.
  await expect
    .poll(async () => {
      // The context itself was never offline, so the browser sends no such event and the test has
      // to. It is repeated because an event that comes while the player is still trying may have
      // no effect.
      await page.evaluate(() => window.dispatchEvent(new Event("online")));
      // A ready state above 0 means that at least the film's metadata has loaded.
      return film.evaluate((element) => element instanceof HTMLVideoElement && element.readyState > 0);
    })
    .toBe(true);
  await expect.poll(() => face.getAttribute("src")).not.toContain("fallback");
});

test("the client's own drawings show without a network, also for the first time", async () => {
  const page = await openClient({ account: "bayweather", path: "/lists" });
  // The drawing must have been fetched before the line goes, although nothing has shown it yet.
  await page.waitForFunction(() =>
    performance.getEntriesByType("resource").some(({ name }) => name.endsWith("/list-avatar-fallback.svg")),
  );
  await setOffline(page, true);
  await shown(page).getByRole("button", { name: "+ New" }).click();
  const drawing = page.getByRole("dialog", { name: "New list" }).locator("img");
  // An image that failed to load has a natural width of 0.
  await expect
    .poll(() => drawing.evaluate((image) => image instanceof HTMLImageElement && image.naturalWidth))
    .toBeGreaterThan(0);
});

test("a visitor whose network goes before the rest of the client is there gets all of it when it is back", async () => {
  const page = await openClient({ path: "/version.json" });
  const html = await (await page.request.get("/")).text();
  // Keeps the part of the page after the template's id. Were the id absent, `later` would be
  // empty, no script would be refused and the wait for refusals would fail.
  const [, later = ""] = html.split('id="later-modules"');
  let isAway = true;
  let refusals = 0;
  await page.route("**/*.js", (route) => {
    if (!isAway || !later.includes(new URL(route.request().url()).pathname)) return route.continue();
    refusals++;
    return route.abort("internetdisconnected");
  });
  await page.goto("/");
  await posts(page).first().waitFor();
  // Makes sure that the break has really hit the later modules before it ends. No reload follows,
  // so the client has to ask for them again.
  await expect.poll(() => refusals).toBeGreaterThan(10);
  isAway = false;
  await page.getByRole("button", { name: "Explore" }).waitFor();
  await page.locator(".right-column sidebar-search input").waitFor();
});
