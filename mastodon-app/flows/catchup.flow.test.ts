import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";

test("a catch-up is gathered, sorted, found again after a reload, and removed", async () => {
  const page = await openClient({ account: "oda", path: "/#/catchup" });
  await page.getByRole("slider").fill("12");
  await page.getByRole("button", { name: "Catch up", exact: true }).click();
  const lines = page.locator(".catchup-list a");
  await lines.nth(3).waitFor({ timeout: 30_000 });
  await page.locator(".filter-choice", { hasText: "Likes" }).click();
  const first = (await lines.first().textContent()) ?? "";

  await page.reload();
  await lines.first().waitFor();
  expect(await lines.first().textContent()).toBe(first);
  await lines.first().click();
  await page.locator(".status-deck .hero").waitFor();
  await page.goBack();
  await lines.first().waitFor();

  await page.getByRole("link", { name: "Catch-up", exact: true }).first().click();
  await page.locator(".catchup-previous button").first().click();
  await page.getByText("Remove this catch-up?").click();
  await expect.poll(() => page.locator(".catchup-previous").count()).toBe(0);
});
