/*
 * Checks that the viewer, the sheets and the browser's history agree on what one step back means.
 * Both tests start from the page of a hashtag, open something over it or go on from it, and must
 * find the right page again. They read this from what is shown and from the address.
 */
import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";

test("a press on a picture shows it large, one on a name the page of its owner; Escape and Back lead back", async () => {
  // Another page comes first so that the history holds an entry before the hashtag: a step back
  // too many would leave the pictures.
  const page = await openClient({ account: "oda", path: "/#/l" });
  await page.goto("/#/t/harbour");
  const picture = page.locator("#hashtag-page a.media-image").first();
  await picture.click();
  const viewer = page.locator(".media-modal");
  await viewer.locator(".media-original img").first().waitFor();
  // The second press comes before the history has gone back.
  await page.keyboard.press("Escape");
  await page.keyboard.press("Escape");
  await expect.poll(() => viewer.count()).toBe(0);
  // Can be pressed again only if the two Escapes together went back a single step.
  await picture.click();
  await viewer.waitFor();
  await page.goBack();
  await picture.waitFor();

  await page.locator("#hashtag-page .status-avatar").first().click();
  await page.locator(".account-sheet .account-counts a").last().click();
  await page.waitForURL(/\/a\/\d+$/);
  // One step is enough, though a sheet lay between the picture and the profile.
  await page.goBack();
  await picture.waitFor();
});

test("Back closes an open sheet first, and then leaves the page", async () => {
  const page = await openClient({ account: "oda", path: "/#/t/harbour" });
  await page.locator("#hashtag-page a.media-image").first().waitFor();
  // Adds a history entry without loading the page, so the second Back has somewhere to lead.
  await page.evaluate(() => {
    location.hash = "#/";
  });
  await page.getByRole("button", { name: "Menu" }).first().click();
  await page.getByText("Settings…").click();
  await page.locator(".modal-sheet").waitFor();
  // A step that is held never arrives.
  await page.goBack({ timeout: 1000 }).catch(() => {});
  await expect.poll(() => page.locator(".modal-sheet").count()).toBe(0);
  // The first Back was spent on the sheet, and the address is still that of the home page.
  expect(page.url()).toMatch(/#\/$/);
  await page.goBack();
  await page.waitForURL(/\/t\/harbour$/);
});
