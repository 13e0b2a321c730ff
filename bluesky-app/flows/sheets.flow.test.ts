import type { Locator, Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { openClient } from "../../tools/flow.ts";
import { keepProfile, readProfileRecord } from "./posts.ts";

const PHONE = { viewport: { width: 390, height: 844 }, context: { hasTouch: true, isMobile: true } };

const shown = (page: Page) => page.locator(".page-visible");
const button = (scope: Page | Locator, name: string | RegExp) =>
  scope.getByRole("button", typeof name === "string" ? { name, exact: true } : { name });

/** Somebody without a pointer: presses the key until the thing has the focus. */
async function goTo(page: Page, target: Locator, key = "Tab"): Promise<void> {
  await expect.poll(() => target.isEnabled()).toBe(true);
  for (let presses = 0; presses < 60; presses++) {
    if (await target.evaluate((element) => element === document.activeElement)) return;
    await page.keyboard.press(key);
  }
  throw new Error(`${key} does not lead to ${target}`);
}

test("on a phone a framed photo becomes the avatar, on the second try, with all that was entered", async () => {
  onTestFinished(await keepProfile("bayweather"));
  const page = await openClient({ account: "bayweather", path: "/profile", ...PHONE });
  await button(shown(page), "Edit Profile").tap();
  const sheet = page.getByRole("dialog", { name: "Edit profile" });
  const name = `Bay ${Date.now()}`;
  await sheet.getByLabel("Display Name").fill(name);
  await button(sheet, "Change avatar").tap();
  const chooser = page.waitForEvent("filechooser");
  await page.getByText("Upload from Files").tap();
  const photo = { name: "photo.png", mimeType: "image/png", buffer: await page.screenshot() };
  await (await chooser).setFiles(photo);
  await page.getByLabel("Zoom").fill("20");
  await button(page, "Apply").tap();

  const uploads = "**/com.atproto.repo.uploadBlob";
  await page.route(uploads, (route) => route.abort());
  await button(sheet, "Save").tap();
  await sheet.getByText("Failed to save profile. Please try again.").waitFor();
  expect(await sheet.getByLabel("Display Name").inputValue()).toBe(name);
  expect(await sheet.getByAltText("Avatar preview").getAttribute("src")).toMatch(/^data:image\/png/);
  await page.unroute(uploads);
  await button(sheet, "Save").tap();
  await shown(page).getByRole("heading", { name }).waitFor();
  await sheet.waitFor({ state: "detached" });

  const { record, avatarUrl } = await readProfileRecord("bayweather");
  expect(record).toMatchObject({ displayName: name, avatar: { mimeType: "image/jpeg" } });
  const size = await page.evaluate(async (url) => {
    const { width, height } = await createImageBitmap(await (await fetch(url)).blob());
    return { width, height };
  }, avatarUrl);
  expect(size.width).toBe(size.height);
});

test("the keyboard alone makes a list, puts somebody on it, takes them off and deletes it", async () => {
  const page = await openClient({ account: "bayweather", path: "/lists" });
  const { keyboard } = page;
  const name = `Keys ${Date.now()}`;
  await goTo(page, button(shown(page), "+ New"));
  await keyboard.press("Enter");
  const form = page.getByRole("dialog", { name: "New list" });
  await form.waitFor();
  await keyboard.type(name);
  const creations = "**/com.atproto.repo.createRecord";
  await page.route(creations, (route) => route.abort());
  await goTo(page, button(form, "Create"), "Shift+Tab");
  await keyboard.press("Enter");
  await form.getByText("Failed to create list. Please try again.").waitFor();
  expect(await form.getByLabel("List Name").inputValue()).toBe(name);
  await page.unroute(creations);
  await keyboard.press("Enter");
  await page.waitForURL(/\/profile\/bayweather\.test\/lists\//);

  const opener = button(shown(page), "Add people to list").first();
  await goTo(page, opener);
  await keyboard.press("Enter");
  const members = page.getByRole("dialog", { name: "Add people to list" });
  await members.waitFor();
  await keyboard.type("ferry");
  await goTo(page, button(members, "Add Old Harbour Ferry"));
  await keyboard.press("Enter");
  await button(members, "Remove Old Harbour Ferry").waitFor();
  await keyboard.press("Enter");
  await button(members, "Add Old Harbour Ferry").waitFor();
  await keyboard.press("Escape");
  await members.waitFor({ state: "detached" });

  await goTo(page, button(shown(page), "More options"), "Shift+Tab");
  await keyboard.press("Enter");
  await goTo(page, button(page, "Delete list"));
  await keyboard.press("Enter");
  const question = page.getByRole("dialog", { name: "Delete" });
  await goTo(page, button(question, "Delete"));
  await keyboard.press("Enter");
  await page.waitForURL(/\/lists$/);
  await expect.poll(() => shown(page).getByText(name).count()).toBe(0);
});

test("on a phone without network, choices about somebody else stay and can be saved later", async () => {
  const page = await openClient({ account: "mei", path: "/profile/aiko.test", ...PHONE });
  const openSheet = () => button(shown(page), /notif/i).tap();
  await openSheet();
  const sheet = page.getByRole("dialog", { name: "Keep me posted" });
  const replies = sheet.getByRole("switch", { name: "Replies" });
  const posts = sheet.getByRole("switch", { name: "Posts" });
  // A try that broke off has left its choices.
  if (await posts.isChecked()) {
    await posts.tap();
    await button(sheet, "Save changes").tap();
    await sheet.waitFor({ state: "detached" });
    await openSheet();
  }
  await replies.tap();
  const writes = "**/app.bsky.notification.putActivitySubscription";
  await page.route(writes, (route) => route.abort());
  await button(sheet, "Save changes").tap();
  await sheet.getByText("Could not save changes:").waitFor();
  expect([await posts.isChecked(), await replies.isChecked()]).toEqual([true, true]);
  await page.unroute(writes);
  await button(sheet, "Save changes").tap();
  await sheet.waitFor({ state: "detached" });

  await openSheet();
  await posts.tap();
  expect(await replies.isChecked()).toBe(false);
  await button(sheet, "Save changes").tap();
  await page.getByText("You will no longer receive notifications for @aiko.test").waitFor();
});
