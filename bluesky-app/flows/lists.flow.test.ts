import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";

const shown = (page: Page) => page.locator(".page-visible");
const button = (page: Page, name: string) => shown(page).getByRole("button", { name, exact: true });
const menuItem = (page: Page, name: string) => page.locator("context-menu-item").getByText(name);

test("a list is made, filled with people, pinned, renamed and deleted", async () => {
  const name = `Harbour ${Date.now()}`;
  const page = await openClient({ account: "ngozi", path: "/lists" });
  await button(page, "+ New").click();
  await page.getByLabel("List Name").fill(name);
  await page.getByLabel("Description").fill("They smell of salt: https://example.com/salt");
  await page.getByRole("button", { name: "Create", exact: true }).click();
  await page.waitForURL(/\/profile\/ngozi\.test\/lists\//);
  await shown(page).getByText("List by you").waitFor();

  await button(page, "Add people to list").first().click();
  await page.getByLabel("Search for people").fill("ferry");
  await page.locator("dialog .profile-row").getByRole("button").first().click();
  // The dialog is still open when the posts arrive behind it.
  await shown(page).locator(".feed-item").first().waitFor({ state: "attached" });
  await page.getByRole("button", { name: "Close", exact: true }).click();
  await shown(page).getByRole("tab", { name: "People" }).click();
  await shown(page).locator(".profile-row").getByText("@ferry.test").waitFor();

  await button(page, "Pin list").click();
  await button(page, "Unpin list").click();
  await button(page, "Pin list").waitFor();

  await button(page, "More options").click();
  await menuItem(page, "Edit list details").click();
  await page.getByLabel("List Name").fill(`${name}!`);
  await page.getByRole("button", { name: "Save", exact: true }).click();
  await shown(page)
    .getByRole("heading", { name: `${name}!` })
    .waitFor();

  await page.goBack();
  await shown(page).locator(".feeds-list-item:first-child").getByText(`${name}!`).waitFor();
  await page.goForward();
  await button(page, "More options").click();
  await menuItem(page, "Delete list").click();
  await page.locator("dialog").getByRole("button", { name: "Delete", exact: true }).click();
  await page.waitForURL(/\/lists$/);
  await shown(page).locator("#lists-view").waitFor();
  await expect.poll(() => shown(page).getByText(name).count()).toBe(0);
});

test("somebody else's moderation list mutes its accounts and lets them be again", async () => {
  const page = await openClient({ account: "ngozi", path: "/profile/marta.test" });
  await shown(page).getByRole("tab", { name: "Lists" }).click();
  await shown(page).getByText("Too loud before noon").click();
  await button(page, "Subscribe").click();
  await menuItem(page, "Mute accounts").click();
  await page.locator("dialog").getByRole("button", { name: "Mute", exact: true }).click();
  await button(page, "Unmute list").click();
  await button(page, "Subscribe").waitFor();
});

test("an old link to a list that is gone says so", async () => {
  const page = await openClient({ account: "ngozi", path: "/profile/marta.test/lists/gone" });
  await shown(page).getByText("Error loading list").waitFor();
});
