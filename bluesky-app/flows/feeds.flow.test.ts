/*
 * Checks how feeds are found, pinned, moved and unpinned, and what happens when they fail or no
 * longer exist. Lookups mostly go through shown, which keeps to the visible page, and homeTabs
 * goes home and reads the tabs there to compare their order. The first test has two clients open
 * for one account, to see a change in one arrive in the other. The other two open a plain file
 * first, so that their routes are in place before the client starts.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";

const shown = (page: Page) => page.locator(".page-visible");
const button = (page: Page, name: string) => shown(page).getByRole("button", { name, exact: true });
const homeTabs = async (page: Page) => {
  await page.getByRole("link", { name: "Home" }).first().click();
  await shown(page).locator("#home-view").waitFor();
  // The texts are read at once, without waiting for a particular tab, which is why callers poll
  // this function.
  return shown(page).getByRole("tab").allTextContents();
};

test("a feed that is found and pinned becomes a home tab, moves and goes again", async () => {
  const otherDevice = await openClient({ account: "ngozi" });
  await otherDevice.getByRole("tab").first().waitFor();
  const page = await openClient({ account: "ngozi", path: "/search?q=hours&tab=feeds" });
  await shown(page).locator(".feeds-list-item").getByText("Small Hours").click();
  await shown(page).locator(".feed-item").first().waitFor();
  // An earlier run may have left the feed pinned. There would then be no "Pin feed" button to
  // click.
  if (await button(page, "Unpin feed").isVisible()) await button(page, "Unpin feed").click();
  await button(page, "Pin feed").click();
  await page.getByText("Feed pinned").waitFor();
  await button(page, "Unpin feed").waitFor();
  let tabs: string[] = [];
  await expect
    .poll(async () => {
      // The last reading is kept outside the poll, as the order of the tabs is compared with it
      // after moving and after unpinning.
      tabs = await homeTabs(page);
      return tabs.at(-1);
    })
    .toBe("Small Hours");
  // Whatever is changed there brings the newer preferences as well.
  await otherDevice.getByRole("link", { name: "Search", exact: true }).first().click();
  // The wait begins before the search is sent, or a quick answer could pass unnoticed.
  const isSaved = otherDevice.waitForResponse(/putPreferences/);
  await shown(otherDevice).getByRole("searchbox").fill(`hours ${Date.now()}`);
  await otherDevice.keyboard.press("Enter");
  await isSaved;
  await otherDevice.getByRole("link", { name: "Home", exact: true }).first().click();
  // The tab was never really hidden; the event alone makes the client act as if somebody had come
  // back to it.
  await otherDevice.evaluate(() => document.dispatchEvent(new Event("visibilitychange")));
  await otherDevice.getByRole("tab", { name: "Small Hours" }).waitFor();

  await page.getByRole("link", { name: "Feeds", exact: true }).first().click();
  await button(page, "Edit feeds").click();
  const rows = shown(page).locator(".feeds-list-item");
  const handle = rows.filter({ hasText: "Small Hours" }).getByRole("button", { name: "Drag to reorder" });
  // A busy page can miss the beginning of a quick drag.
  await expect
    .poll(async () => {
      await handle.hover();
      await page.mouse.down();
      const target = await button(page, "Drag to reorder").first().boundingBox();
      // The row is dropped 5 pixels above the top of the first handle, which makes it the first
      // row. Eight steps give the page moves in between, as a real drag would.
      await page.mouse.move(target?.x ?? 0, (target?.y ?? 0) - 5, { steps: 8 });
      await page.mouse.up();
      return rows.first().textContent();
    })
    .toContain("Small Hours");
  await button(page, "Save").click();
  await page.getByText("Feeds updated!").waitFor();
  // The feed was the last tab and is now the first: tabs A, B, Small Hours become Small Hours, A,
  // B. Cutting off the last entry gives the others in their old order.
  await expect.poll(() => homeTabs(page)).toEqual(["Small Hours", ...tabs.slice(0, -1)]);

  await page.getByRole("link", { name: "Feeds", exact: true }).first().click();
  await button(page, "Edit feeds").click();
  // Small Hours was moved to the top, so the first of these buttons is its own.
  await button(page, "Unpin").first().click();
  await button(page, "Save").click();
  await button(page, "Edit feeds").waitFor();
  await expect.poll(() => homeTabs(page)).toEqual(tabs.slice(0, -1));
});

test("a feed that does not answer says so; one that stops keeps its posts", async () => {
  const page = await openClient({ account: "marta", path: "/version.json" });
  const fail = () => page.route("**/app.bsky.feed.getFeed?*", (route) => route.abort());
  await fail();
  await page.goto("/profile/commons.test/feed/whats-hot");
  await shown(page).getByText("The server can't be reached right now.").waitFor();
  await page.unroute("**/app.bsky.feed.getFeed?*");
  await shown(page).getByRole("button", { name: "Try again" }).click();
  await shown(page).locator(".feed-item").first().waitFor();
  // The requests fail again, but this time the posts have been loaded before. Coming back must
  // show them although no new answer can arrive.
  await fail();
  await page.getByRole("link", { name: "Settings" }).first().click();
  await page.waitForURL(/\/settings/);
  await page.goBack();
  await shown(page).locator(".feed-item").first().waitFor();
});

test("a pinned feed that is gone is not asked for at every return to the page", async () => {
  const page = await openClient({ account: "marta", path: "/version.json" });
  const value = "at://did:plc:gone/app.bsky.feed.generator/gone";
  await page.context().route("**/app.bsky.actor.getPreferences*", async (route) => {
    const response = await route.fetch();
    const { preferences } = await response.json();
    const items = [
      { id: "a", type: "timeline", value: "following", pinned: true },
      { id: "b", type: "feed", value, pinned: true },
    ];
    // Whatever the account has saved as feeds is taken out, in any version of that preference, so
    // that only the two items above count.
    const others = preferences.filter(({ $type }: { $type: string }) => !$type.includes("savedFeeds"));
    const saved = { $type: "app.bsky.actor.defs#savedFeedsPrefV2", items };
    await route.fulfill({ response, json: { preferences: [...others, saved] } });
  });
  let count = 0;
  await page.context().route("**/app.bsky.feed.getFeedGenerators*", async (route) => {
    count += 1;
    await route.fulfill({ json: { feeds: [] } });
  });
  await page.goto("/");
  await shown(page).getByRole("tab", { name: "Following" }).waitFor();
  // What the start itself asks for is not counted, only what the returns add.
  const before = count;
  for (let time = 0; time < 4; time += 1) {
    const isRead = page.waitForResponse(/getPreferences/);
    await page.evaluate(() => document.dispatchEvent(new Event("visibilitychange")));
    // Waiting for the preferences keeps the four returns apart, so they can't run together into
    // one.
    await isRead;
  }
  // Asking at each return would add 4. One more request is allowed.
  expect(count - before).toBeLessThanOrEqual(1);
});
