/*
 * Exercises the search screen: results by tab, remembered words and accounts, scroll positions and
 * a failed search. The helpers keep to the visible page, and results to the container of the open
 * tab, because those of the other tabs stay hidden in the document. What the client remembers is
 * removed again through its own buttons, which both tests that look at it use as their last check.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";

const shown = (page: Page) => page.locator(".page-visible");
const field = (page: Page) => shown(page).getByRole("searchbox", { name: "Search" });
const results = (page: Page) => shown(page).locator(".feed-container:not([hidden])");
const tab = (page: Page, name: string) => shown(page).getByRole("tab", { name, exact: true });

test("one word finds posts, people and feeds, and is remembered", async () => {
  const page = await openClient({ account: "devika", path: "/search" });
  await field(page).fill("reading");
  await field(page).press("Enter");
  await results(page).locator(".feed-item").first().waitFor();
  expect(new URL(page.url()).search).toBe("?q=reading");
  await tab(page, "People").click();
  await results(page).locator(".profile-row").getByText("@kettle.test").waitFor();
  await tab(page, "Feeds").click();
  await results(page).getByText("Reading Now").waitFor();

  // Back from the account, the search stands as it was left.
  await tab(page, "People").click();
  await results(page).locator(".profile-row").getByText("@kettle.test").click();
  await page.waitForURL(/\/profile\/kettle\.test/);
  await page.goBack();
  await results(page).locator(".profile-row").getByText("@kettle.test").waitFor();
  // Nothing was typed after the return, so the word must have been restored along with the
  // results.
  expect(await field(page).inputValue()).toBe("reading");

  await tab(page, "Top").click();
  await shown(page).getByRole("button", { name: "Clear search" }).click();
  // The exact match matters: "Remove reading" contains the same word and would otherwise be found
  // too.
  const recent = shown(page).getByRole("button", { name: "reading", exact: true });
  await recent.click();
  await results(page).locator(".feed-item").first().waitFor();
  await shown(page).getByRole("button", { name: "Clear search" }).click();
  await shown(page).getByRole("button", { name: "Remove reading", exact: true }).click();
  await recent.waitFor({ state: "detached" });
});

test("an opened account is offered again", async () => {
  const page = await openClient({ account: "mei", path: "/search" });
  await field(page).fill("hana");
  // The wait starts before the click, since a response that came during the click would be missed
  // by a later one. It is left without await here so that the click can happen.
  const isKept = page.waitForResponse(/putPreferences/);
  await shown(page).locator(".search-typeahead").getByText("@hana.test").click();
  await page.waitForURL(/\/profile\/hana\.test/);
  // Loading the search page before the preferences are saved could cut that request off, and the
  // account would not be offered.
  await isKept;
  await page.goto("/search");
  await shown(page).getByRole("button", { name: "Remove Hana" }).click();
  await shown(page).getByText("Start typing to search for users, posts, and feeds.").waitFor();
});

test("every result tab keeps its place", async () => {
  const page = await openClient({
    account: "marta",
    path: "/search?q=a",
    viewport: { width: 390, height: 844 },
  });
  // Nine results are wanted so that the page is long enough to scroll to 1200.
  await results(page).locator(".feed-item").nth(8).waitFor({ state: "attached" });
  await page.evaluate(() => window.scrollTo(0, 1200));
  await tab(page, "Feeds").click();
  // Feeds has not been scrolled yet and starts at the top. Top then has to return to exactly 1200,
  // so the two tabs cannot be sharing one position.
  await expect.poll(() => page.evaluate(() => window.scrollY)).toBe(0);
  await tab(page, "Top").click();
  await expect.poll(() => page.evaluate(() => window.scrollY)).toBe(1200);
});

test("a search that fails says so and can be tried again", async () => {
  const page = await openClient({ account: "marta", path: "/search" });
  await page.route("**/app.bsky.feed.searchPosts?*", (route) =>
    route.fulfill({ status: 502, json: { error: "UpstreamFailure", message: "The search is resting" } }),
  );
  await field(page).fill("bread");
  await field(page).press("Enter");
  // The text in brackets is the message of the made-up answer above, so the server's reason must
  // reach the reader.
  await results(page).getByText("Failed to search posts (The search is resting).").waitFor();
  // The pattern has to be the same as the one given to route, or the failing answer would stay in
  // place for the second try.
  await page.unroute("**/app.bsky.feed.searchPosts?*");
  await results(page).getByRole("button", { name: "Try again" }).click();
  await results(page).locator(".feed-item").first().waitFor();
});
