import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";

const countCatchups = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const opening = indexedDB.open("catchup-db");
        opening.onsuccess = () => {
          const records = opening.result.transaction("catchup-store").objectStore("catchup-store").count();
          records.onsuccess = () => resolve(records.result);
        };
      }),
  );

test("a catch-up is gathered, sorted, found again after a reload, and removed", async () => {
  const page = await openClient({ account: "oda", path: "/#/catchup" });
  await page.getByRole("slider").fill("12");
  await page.getByRole("button", { name: "Catch up", exact: true }).click();
  const lines = page.locator(".catchup-list > li > a");
  await lines.nth(3).waitFor();
  await page.locator(".filter-choice", { hasText: "Likes" }).click();
  // The words of a line also name its icons, which come later.
  const first = await lines.first().getAttribute("href");

  await page.reload();
  await lines.first().waitFor();
  expect(await lines.first().getAttribute("href")).toBe(first);
  await page.locator("#catchup-page:focus").waitFor();
  await page.keyboard.press("j");
  await page.keyboard.press("j");
  await expect.poll(() => lines.nth(1).evaluate((line) => line === document.activeElement)).toBe(true);
  await page.keyboard.press("Enter");
  await page.locator(".status-deck .hero").waitFor();
  await page.goBack();
  await lines.first().waitFor();

  await page.getByRole("link", { name: "Catch-up", exact: true }).first().click();
  await page.locator(".catchup-previous button").first().click();
  await page.getByText("Remove this catch-up?").click();
  await expect.poll(() => page.locator(".catchup-previous").count()).toBe(0);
});

test("a catch-up that comes late takes nobody away from what they have gone on to", async () => {
  const page = await openClient({ account: "oda", path: "/#/catchup" });
  const start = page.getByRole("button", { name: "Catch up", exact: true });
  await start.click();
  await page.waitForURL(/id=/);
  const address = page.url();
  await page.getByRole("link", { name: "Catch-up", exact: true }).first().click();
  await start.click();
  await page.getByText("Fetching posts…").waitFor();
  await page.goBack();
  await expect.poll(() => countCatchups(page)).toBe(2);
  await page.getByRole("button", { name: "Help", exact: true }).waitFor();
  expect(page.url()).toBe(address);
});
