import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";

test("what could not be fetched while the network was away comes at the next try", async () => {
  const page = await openClient({ account: "marta", path: "/" });
  let isAway = true;
  const refused: string[] = [];
  await page.route(/emoji-picker-element/, (route) => {
    if (!isAway) return route.continue();
    refused.push(route.request().url());
    return route.abort();
  });
  await page.reload();
  await page.getByRole("button", { name: "New Post" }).first().click();
  const emojiButton = page.locator("post-composer").getByRole("button", { name: /emoji/i }).first();
  await emojiButton.click();
  await expect.poll(() => refused.length).toBeGreaterThan(0);
  isAway = false;
  await page.keyboard.press("Escape");
  await emojiButton.click();
  await page.locator("emoji-picker").waitFor();
  expect(await page.locator("post-composer").count()).toBe(1);
});
