/*
 * Lets the client gather the current year's posts, searches them once with a match and once
 * without, then removes the year. The steps build on each other, as search and removal need the
 * year that was generated first.
 */
import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";

test("a year of posts is gathered, looked through and removed", async () => {
  const page = await openClient({ account: "oda", path: "/#/yip", hostName: "year.localhost" });
  const year = String(new Date().getFullYear());
  await page.getByLabel("Year", { exact: true }).fill(year);
  await page.getByRole("button", { name: "Generate" }).click();
  await page.waitForURL(new RegExp(`year=${year}`));
  await page.locator(".calendar-month").last().click();
  await page.locator("#year-in-posts-page .status").first().waitFor();

  await page.keyboard.press("/");
  await page.getByPlaceholder(`Search posts in ${year}…`).fill("archi");
  await expect.poll(() => page.locator("#year-in-posts-page .status").count()).toBeGreaterThan(0);
  // Letters that no post has, also none of those that other flows write.
  await page.getByPlaceholder(`Search posts in ${year}…`).fill("ŋŋŋŋ");
  await page.getByText("No results").waitFor();

  await page.goto("/#/yip");
  // Must be in place before "Remove" is clicked, in case the page asks back.
  page.on("dialog", (dialog) => dialog.accept());
  const entry = page.getByRole("listitem").filter({ hasText: year });
  await entry.getByRole("button", { name: "Remove" }).click();
  await entry.waitFor({ state: "detached" });
  await page.goto(`/#/yip?year=${year}`);
  // The heading shows that the page for the year is drawn, so zero months means the posts are
  // gone, not still loading.
  await page.getByRole("heading", { name: year }).waitFor();
  expect(await page.locator(".calendar-month").count()).toBe(0);
});
