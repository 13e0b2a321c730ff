/*
 * Walks through the client's addresses and checks that each leads to the right screen, signed in
 * and as a visitor, with full answers and with sparse or altered ones. One table of addresses
 * feeds two of the tests: the signed-in one moves within a single loaded page through
 * window.router, the visitors' one loads every address anew. Both poll hasContent before they
 * trust what the page shows. The remaining tests cover old addresses that lead elsewhere and a
 * menu opened in the middle of a navigation.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";
import type {} from "../core/router.ts";
import { answerBarely } from "./bareAnswers.ts";
import { findPost, writePost } from "./posts.ts";

interface Address {
  /**
   * A leading POST stands for the path of an existing post, which is looked up when a test runs:
   * "POST/likes" becomes that path followed by "/likes".
   */
  path: string;
  /** The navigation item that is marked; in capitals when this is the item's own page. */
  item?: string;
  needsSignIn?: boolean;
}

const needsSignIn = true;
/**
 * An entry without an item expects that no navigation item is marked. The visitors' test cuts this
 * list into runs of six, so the 33 entries make six tests, the last with three addresses.
 */
const addresses: Address[] = [
  { path: "/", item: "HOME" },
  { path: "/notifications", item: "NOTIFICATIONS", needsSignIn },
  { path: "/messages/inbox", item: "Chat", needsSignIn },
  { path: "/messages/unknown/settings", item: "Chat", needsSignIn },
  { path: "/messages/unknown", item: "Chat", needsSignIn },
  { path: "/messages", item: "CHAT", needsSignIn },
  { path: "/feeds", item: "FEEDS", needsSignIn },
  { path: "/lists", item: "LISTS", needsSignIn },
  { path: "/bookmarks", item: "SAVED", needsSignIn },
  { path: "/search", item: "SEARCH" },
  { path: "/hashtag/birds", needsSignIn },
  { path: "/profile/commons.test/feed/whats-hot", needsSignIn },
  { path: "/profile/marta.test/lists/makers", needsSignIn },
  { path: "POST/likes" },
  { path: "POST/quotes" },
  { path: "POST/reposts" },
  { path: "POST" },
  { path: "/profile/jonas.test/known-followers", needsSignIn },
  { path: "/profile/jonas.test/followers", needsSignIn },
  { path: "/profile/jonas.test/following", needsSignIn },
  { path: "/profile/jonas.test" },
  { path: "/settings", item: "SETTINGS", needsSignIn },
  { path: "/settings/appearance", item: "Settings", needsSignIn },
  { path: "/settings/notifications", item: "Settings", needsSignIn },
  { path: "/settings/muted-words", item: "Settings", needsSignIn },
  { path: "/settings/muted-accounts", item: "Settings", needsSignIn },
  { path: "/settings/blocked-accounts", item: "Settings", needsSignIn },
  { path: "/settings/advanced", item: "Settings", needsSignIn },
  { path: "/plugins/installed", item: "PLUGINS", needsSignIn },
  { path: "/plugin/unknown/settings", item: "Plugins", needsSignIn },
  { path: "/plugin/unknown/pages/1", item: "Plugins", needsSignIn },
  { path: "/plugins/community/unknown", item: "Plugins" },
  { path: "/nothing/here" },
];

/** A busy machine loads no more pages than that in the time of one test. */
const LOADS_EACH = 6;

const findPostPath = () => findPost("ferry", "We know, Jonas.");
const currentPath = (page: Page) => page.evaluate(() => window.location.pathname);
/**
 * True when exactly one page is visible, has text and is not marked as failed. While two pages are
 * visible at once the answer is false, so a poll waits until the change is over.
 */
const hasContent = (page: Page) =>
  page.evaluate(() => {
    const shown = document.querySelector(".page-visible:not([data-page-failed])");
    return Boolean(shown?.textContent?.trim()) && document.querySelectorAll(".page-visible").length === 1;
  });
/** In capitals on the item's own page. */
const markedItem = (page: Page) =>
  page.evaluate(() => {
    const item = document.querySelector<HTMLElement>(".sidebar-item[aria-current]");
    // An item titled "Chat" gives "CHAT" when aria-current is "page" and "Chat" for any other
    // value. With no marked item the result is undefined, which equals a missing item in the
    // table.
    return item?.ariaCurrent === "page" ? item.title.toUpperCase() : item?.title;
  });

test("every address shows its screen to somebody who is signed in", async () => {
  const postPath = await findPostPath();
  const page = await openClient({ account: "marta" });
  // The client has to be up before window.router can be used.
  await expect.poll(() => hasContent(page)).toBe(true);
  for (const { path, item } of addresses) {
    const address = path.replace("POST", postPath);
    await page.evaluate((target) => window.router.go(target), address);
    await expect.poll(() => hasContent(page), { message: address }).toBe(true);
    await expect.poll(() => markedItem(page), { message: address }).toBe(item);
    expect(await currentPath(page)).toBe(address);
  }
});

test("screens show what there is when servers leave out all that they may", async () => {
  const postPath = await findPostPath();
  // Starts at an address other than the app's own screens, so that the listener and the sparse
  // answers are in place before the first screen loads.
  const page = await openClient({ account: "marta", path: "/version.json" });
  const faults: string[] = [];
  // Collects uncaught errors from all screens. They are compared at the end, so a screen that
  // shows its words but throws still fails the test.
  page.on("pageerror", (error) => faults.push(error.stack ?? error.message));
  await answerBarely(page);
  await page.goto("/");
  await page.locator(".page-visible").waitFor();
  for (const [address, words] of [
    ["/", ".test"],
    [postPath, "We know, Jonas."],
    ["/profile/aiko.test", "@aiko.test"],
    ["/profile/jonas.test/followers", "@aiko.test"],
    ["/lists", "Makers"],
    ["/feeds", "Reading Now"],
    ["/bookmarks", "aiko.test"],
    ["/notifications", "jonas.test"],
    ["/messages", "jonas.test"],
    ["/messages/inbox", "quiet.test"],
  ] as const) {
    await page.evaluate((target) => window.router.go(target), address);
    // The same words may also stand in hidden elements. Taking the first match without the filter
    // could settle on one of those and wait in vain.
    const shown = page.locator(".page-visible").getByText(words).filter({ visible: true }).first();
    await shown.waitFor();
  }
  expect(faults).toEqual([]);
});

test("accounts whose handle is not valid stand nowhere under the placeholder that they share", async () => {
  // What others write meanwhile would push the older ones off the first page.
  await writePost("aiko", "Low tide again");
  const page = await openClient({ account: "marta", path: "/version.json" });
  // The braces cover both the app.bsky and the chat.bsky methods. Reads are fetched and rewritten,
  // while writes go through unchanged.
  await page.route("**/xrpc/{app,chat}.bsky.*", async (route) => {
    if (route.request().method() !== "GET") return route.continue();
    try {
      const response = await route.fetch();
      // This is a replacement in the raw text, so it relies on JSON without spaces around the
      // colon.
      const body = (await response.text()).replaceAll('"handle":"aiko.test"', '"handle":"handle.invalid"');
      await route.fulfill({ response, body });
    } catch {
      // The page has gone on.
      await route.abort().catch(() => {});
    }
  });
  await page.goto("/settings");
  await page.locator(".page-visible").waitFor();
  for (const address of [
    "/",
    "/bookmarks",
    "/profile/jonas.test/followers",
    "/profile/aiko.test",
    "/search?q=aiko&tab=profiles",
    "/messages",
  ]) {
    await page.evaluate((target) => window.router.go(target), address);
    // The display name is awaited first, since a screen that is still empty would pass the check
    // below without proving anything.
    const shown = page.locator(".page-visible").getByText("Aiko").filter({ visible: true }).first();
    await shown.waitFor();
    expect(await page.locator("body").innerText()).not.toContain("handle.invalid");
  }
});

test("the own profile is marked whichever way it is named", async () => {
  const page = await openClient({ account: "marta", path: "/profile" });
  await expect.poll(() => markedItem(page)).toBe("PROFILE");
  await page.evaluate(() => window.router.go("/profile/marta.test"));
  await expect.poll(() => markedItem(page)).toBe("PROFILE");
});

// Every address here is a page load of its own.
test.for(
  addresses.flatMap(({ path }, index) =>
    index % LOADS_EACH === 0 ? [[path, addresses.slice(index, index + LOADS_EACH)] as const] : [],
  ),
)("visitors read what is public, and are asked to sign in for the rest, from %s on", async ([, group]) => {
  const postPath = await findPostPath();
  const page = await openClient({ path: "/search" });
  // Each visit is a full load, so a closed address is tested as if it had been typed in by hand.
  for (const { path, needsSignIn: isClosed = false } of group) {
    const address = path.replace("POST", postPath);
    await page.goto(address);
    await expect.poll(() => hasContent(page), { message: address }).toBe(true);
    // Polled because the move to the sign-in page may come after the load has finished.
    await expect.poll(() => currentPath(page), { message: address }).toBe(isClosed ? "/login" : address);
  }
});

test.for([
  ["/settings/plugins/community", "/plugins/community"],
  ["/settings/plugins/community/a%2Fb", "/plugins/community/a%2Fb"],
  ["/settings/plugins", "/plugins/installed"],
  ["/settings/plugins/some-plugin", "/plugin/some-plugin/settings"],
])("%s leads to %s", async ([from, to]) => {
  // The cases guard two borders: "community" is not to be read as the name of a plugin, and the
  // encoded slash in "a%2Fb" has to stay encoded, or it would split into two path segments. The
  // pathname read below keeps such escapes as they are.
  const page = await openClient({ account: "marta", path: from });
  await expect.poll(() => currentPath(page)).toBe(to);
  await expect.poll(() => hasContent(page)).toBe(true);
});

test("a menu opened while the next page is on its way leaves the reader's place alone", async () => {
  const page = await openClient({ account: "marta" });
  await page.getByRole("button", { name: "More", exact: true }).nth(4).waitFor();
  await page.evaluate(() => window.scrollTo(0, 900));
  // The handler neither answers nor continues the request, so looking up the unknown handle hangs
  // and the navigation stays under way while the menu opens.
  await page.route("**/com.atproto.identity.resolveHandle*", () => {});
  // The posts down there take the place of their outlines a moment later.
  const button = await page.waitForFunction(() =>
    [...document.querySelectorAll<HTMLElement>('.page-visible [aria-label="More"]')].find(
      (one) => one.getBoundingClientRect().top > 100,
    ),
  );
  // Navigation, first measurement and click run in one go inside the page, so no frame can move
  // the button between them. The final comparison with precision -1 allows a difference below 5
  // pixels: 320 against 324 passes, 320 against 326 does not.
  const [before = 0, after] = await button.evaluate((button) => {
    void window.router.go("/profile/nobody-has-this.test");
    // A missing button gives NaN, so the comparison fails and does not pass by accident.
    const readTop = () => button?.getBoundingClientRect().top ?? Number.NaN;
    const topBefore = readTop();
    button?.click();
    return new Promise<number[]>((resolve) => {
      // Looks again on each frame until a modal dialog is open, then measures at that moment.
      const look = () => {
        if (document.querySelector("dialog:modal")) resolve([topBefore, readTop()]);
        else requestAnimationFrame(look);
      };
      look();
    });
  });
  // To the nearest few pixels
  expect(after).toBeCloseTo(before, -1);
});
