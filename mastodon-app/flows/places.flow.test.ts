import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { PracticeControl } from "../../practice/control.ts";
import type { MastodonNetwork } from "../../practice/mastodon/index.ts";
import { getClient, openClient, routeOnce } from "../../tools/flow.ts";
import { actAs } from "./actAs.ts";
import { loseAnswer } from "./loseAnswer.ts";
import { scrollDown } from "./scrollDown.ts";

/** An origin of its own: the other flows notice nothing of what the server does to this one. */
const HOST = "places.localhost";

const getSheet = (page: Page) => page.locator("#modal-container .sheet").last();

test("a filter is made once though the first answer was lost, is felt at once, and can be taken back", async () => {
  const word = `puddle${Date.now()}`;
  await actAs("ilse", "statuses", { status: `Nothing but #${word} today` });
  const page = await openClient({ account: "juno", hostName: HOST, path: "/#/ft" });
  page.on("dialog", (dialog) => dialog.accept());
  await page.getByRole("button", { name: "New filter" }).click();
  await getSheet(page).getByLabel("Title").fill(word);
  await getSheet(page).getByRole("button", { name: "Add keyword" }).click();
  // As phones leave a word that they have suggested.
  await getSheet(page).getByLabel("Keyword", { exact: true }).fill(`${word} `);
  await getSheet(page).getByLabel("hidden").check();
  await loseAnswer(page, "POST", "/api/v2/filters");
  await getSheet(page).getByRole("button", { name: "Create" }).click();
  const made = page.locator(".filters-list li").filter({ hasText: word });
  await made.waitFor();
  expect(await made.count()).toBe(1);
  expect(await made.locator(".filter-keywords > *").count()).toBe(1);

  await page.goto(`/#/t/${word}`);
  await page.getByText("No one has posted anything with this tag yet.").waitFor();

  await page.goto("/#/ft");
  await made.getByRole("button", { name: "Edit filter" }).click();
  await getSheet(page).getByRole("button", { name: "Delete…" }).click();
  await page.getByRole("menuitem", { name: "Delete this filter?" }).click();
  await made.waitFor({ state: "detached" });
  await page.goto(`/#/t/${word}`);
  await page.locator("#hashtag-page .timeline-item").waitFor();
});

test("a pasted address finds a post of another server, and Back finds the search as it was", async () => {
  const { posts } = getClient<MastodonNetwork>().urls;
  const page = await openClient({ account: "juno", hostName: HOST });
  await page.locator("#home-page .timeline-item").first().waitFor();
  await page.keyboard.press("/");
  const field = page.locator("#search-command-container input");
  await field.fill(posts.night ?? "");
  await field.press("Enter");
  await page.locator("#search-page .timeline-row > a").click();
  await page.locator(".status-deck .hero .status").waitFor();

  await page.goto("/#/search?q=e&type=accounts");
  const found = page.locator("#search-page .found-accounts li");
  await found.nth(10).waitFor();
  const count = await found.count();
  await scrollDown(page.locator("#search-page"), 300);
  await page.goto("/#/l");
  await page.getByRole("heading", { name: "Lists" }).waitFor();
  await page.goBack();
  await found.nth(10).waitFor();
  expect(await found.count()).toBe(count);
  await expect.poll(() => page.locator("#search-page").evaluate((element) => element.scrollTop)).toBe(300);
});

test("a search that fails says so, and goes on when it is asked again", async () => {
  const { urls, clientUrl } = getClient<MastodonNetwork>();
  const control = new PracticeControl(urls.first);
  onTestFinished(() => control.clear());
  const origin = clientUrl.replace("localhost", HOST);
  await control.add({ match: "/api/v2/search", origin, answer: { status: 500 } });
  const page = await openClient({ account: "juno", hostName: HOST, path: "/#/search?q=ferry" });
  const retry = page.locator("#search-page").getByRole("button", { name: "Try again" });
  await retry.waitFor();
  expect(await page.getByText(/^No .* found\.$/).count()).toBe(0);
  await control.clear();
  await retry.click();
  await page.locator("#search-page .timeline-row").first().waitFor();
});

test("the trends stay as they were: a chosen piece of news, its posts, and the hashtags", async () => {
  const page = await openClient({ account: "juno", hostName: HOST, path: "/version.json" });
  const trends = page.locator("#trending-page");
  // What got lost comes when the network is back.
  await routeOnce(page, "**/trends/tags*", (route) => route.abort("connectionreset"));
  await page.goto("/#/trending");
  await trends.getByRole("heading", { name: "Trending News" }).waitFor();
  expect(await trends.locator(".tag-bar").count()).toBe(0);
  // Only said: the code of other pages comes in the background, and would get lost, too.
  await page.evaluate(() => dispatchEvent(new Event("online")));
  await trends.locator(".tag-bar").waitFor();

  await trends.getByRole("button", { name: "Mentions" }).first().click();
  await trends.getByText("Showing posts mentioning").waitFor();
  await trends.locator(".timeline-item").first().waitFor();
  const count = await trends.locator(".timeline-row").count();
  await trends.locator(".tag-bar a").first().click();
  await page.locator("#hashtag-page .timeline-item").first().waitFor();
  await page.goBack();
  await trends.locator(".tag-bar a").first().waitFor();
  await trends.getByText("Showing posts mentioning").waitFor();
  expect(await trends.locator(".timeline-row").count()).toBe(count);
  await trends.getByRole("button", { name: "Back to showing trending posts" }).click();
  await trends.getByRole("heading", { name: "Trending posts" }).waitFor();
});

test("a post for later is moved, and deleted though the first answer was lost", async () => {
  const text = `Not before <b>noon</b> ${Date.now()}`;
  const inDays = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString();
  await actAs("juno", "statuses", { status: text, scheduled_at: inDays(2) });
  const page = await openClient({ account: "juno", hostName: HOST, path: "/#/sp" });
  const post = page.locator(".scheduled-post").filter({ hasText: text });
  await post.click();
  const move = getSheet(page).getByRole("button", { name: "Reschedule" });
  expect(await move.isDisabled()).toBe(true);
  await getSheet(page).locator("input[name=scheduledAt]").fill(inDays(40).slice(0, 16));
  await move.click();
  await page.getByText("Scheduled post rescheduled").waitFor();
  await post.locator(".month").waitFor();

  await post.click();
  await loseAnswer(page, "DELETE", "/api/v1/scheduled_statuses/");
  await getSheet(page).getByRole("button", { name: "Delete…" }).click();
  await page.getByRole("menuitem", { name: "Delete scheduled post?" }).click();
  await post.waitFor({ state: "detached" });
});

test("a hashtag stands on the profile though the first answer was lost, and leaves it again", async () => {
  const page = await openClient({ account: "oda", hostName: HOST, path: `/#/t/lamp${Date.now()}` });
  const choose = async (name: string) => {
    await page.locator(".deck-head").getByRole("button", { name: "More" }).click();
    await page.getByRole("menuitemcheckbox", { name }).click();
  };
  await loseAnswer(page, "POST", "/api/v1/featured_tags");
  await choose("Feature on profile");
  await page.getByText("Featured on profile").first().waitFor();
  await page.keyboard.press("Escape");
  await loseAnswer(page, "DELETE", "/api/v1/featured_tags/");
  await choose("Featured on profile");
  await page.getByText("Unfeatured on profile").waitFor();
});
