import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";

test("what could not be fetched while the network was away comes at the next try", async () => {
  const page = await openClient({ account: "marta", path: "/" });
  await page.getByRole("button", { name: "New Post" }).first().click();
  const emojiButton = page.locator("post-composer").getByRole("button", { name: /emoji/i }).first();
  await emojiButton.waitFor();
  let isAway = true;
  await page.route(/emoji-picker-element/, (route) => (isAway ? route.abort() : route.continue()));
  await emojiButton.click();
  await page.waitForTimeout(500);
  isAway = false;
  await page.keyboard.press("Escape");
  await emojiButton.click();
  await page.locator("emoji-picker").waitFor();
  expect(await page.locator("post-composer").count()).toBe(1);
});
