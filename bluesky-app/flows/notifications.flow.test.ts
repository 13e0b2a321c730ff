import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";
import { writePost } from "./posts.ts";

test("what others did is counted, shown, and leads to the post it is about", async () => {
  const timetable = await writePost("ferry", "The 16:20 leaves at 16:20.");
  await writePost("samir", "but does it ARRIVE at 16:20", { replyTo: timetable });
  const page = await openClient({ account: "ferry" });
  const item = page.locator(".sidebar").getByRole("link", { name: /^Notifications/ });
  await item.locator(".nav-badge").waitFor();
  await item.click();
  const rows = page.locator(".page-visible .notification, .page-visible .notification-post");
  await rows.first().getByText("but does it ARRIVE").waitFor();
  await item.locator(".nav-badge").waitFor({ state: "detached" });

  const like = page.locator(".page-visible .notification").filter({ hasText: "liked your post" }).first();
  // The button inside the row shows who, and opens nothing else.
  await like.getByRole("button", { name: /others?$/ }).click();
  await page.locator("dialog[open]").getByText("Liked your post").waitFor();
  await page.keyboard.press("Escape");
  await page.locator("dialog[open]").waitFor({ state: "detached" });
  expect(new URL(page.url()).pathname).toBe("/notifications");
  await like.locator(".notification-preview").click();
  await page.locator(".page-visible .large-post").waitFor();
  await page.goBack();
  await like.waitFor();

  await page.getByRole("tab", { name: "Mentions" }).click();
  await page.locator(".page-visible main > :not([hidden]) .notification-post").first().waitFor();
  // The other tab's rows are there until the next frame.
  await expect.poll(() => page.locator(".page-visible main > :not([hidden]) .notification").count()).toBe(0);
});
