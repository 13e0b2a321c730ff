/*
 * Changes settings the way a person would and checks that they take effect: muted words,
 * appearance, signing out, and a reload that the reader calls off. Results are read where they
 * show, in a hashtag feed, in computed styles or after a reload, and not just on the settings
 * screen. Checks that answer at once follow a wait for something that proves the screen is ready.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";

const shown = (page: Page) => page.locator(".page-visible");
const button = (page: Page, name: string) => shown(page).getByRole("button", { name, exact: true });

test("a muted word takes posts out of sight until it is removed", async () => {
  const page = await openClient({ account: "hana", path: "/settings" });
  await shown(page).getByRole("link", { name: "Muted words" }).click();
  const phrase = "two weeks early";
  await page.getByPlaceholder("Enter a word or tag").fill(phrase);
  await shown(page).getByText("24 hours", { exact: true }).click();
  await button(page, "Add").click();
  // Rows are narrowed to this phrase, so other muted words of the account are neither counted nor
  // removed.
  const rows = shown(page).locator(".muted-word").filter({ hasText: phrase });
  await rows.first().getByText("Expires in 24 hours").waitFor();

  await page.goto("/hashtag/seabirds");
  await shown(page).getByText("Hidden by muted word").first().waitFor();
  // This does not wait, and would also pass on an empty page. The note awaited above shows that
  // the posts have arrived.
  expect(await shown(page).getByText(phrase).isVisible()).toBe(false);

  await page.goto("/settings/muted-words");
  await rows.first().waitFor();
  // A try that broke off has left its own.
  for (let left = await rows.count(); left > 0; left--) {
    // The list shrinks with each removal, so the first row is the next one to go.
    await rows.first().getByRole("button", { name: "Remove muted word" }).click();
    await page.locator("dialog").getByRole("button", { name: "Remove", exact: true }).click();
    // The next round waits for the row to vanish, or it could press the button of one that is
    // already being removed. With two rows, the count has to reach 1 and then 0.
    await expect.poll(() => rows.count()).toBe(left - 1);
  }
  await page.goto("/hashtag/seabirds");
  await shown(page).getByText(phrase).first().waitFor();
});

test("looks are chosen at once and for good", async () => {
  const page = await openClient({ account: "hana", path: "/settings/appearance" });
  const scheme = () => page.evaluate(() => getComputedStyle(document.documentElement).colorScheme);
  await page.getByLabel("Color scheme").selectOption("Dark");
  await expect.poll(scheme).toBe("dark");
  const trending = page.locator("trending-pane").getByText("Trending");
  await trending.waitFor();
  await page.getByRole("switch", { name: "Show trending topics" }).click();
  // Hidden is also met by an element that is gone. After the reload the stricter count of 0 is
  // asked for.
  await trending.waitFor({ state: "hidden" });
  await page.reload();
  await shown(page).getByRole("switch", { name: "Show trending topics", checked: false }).waitFor();
  expect([await scheme(), await trending.count()]).toEqual(["dark", 0]);
  await page.getByLabel("Color scheme").selectOption("System");
  // Following the system is kept as the absence of the entry, not as a value of its own.
  expect(await page.evaluate(() => localStorage.getItem("theme-colorScheme"))).toBeNull();
  // The browser's own bars go along when the device turns dark.
  await page.emulateMedia({ colorScheme: "dark" });
  // Both sides are compared as text. A computed colour reads like "rgb(0, 0, 0)", so a meta tag
  // holding "#000000" would not match.
  await page.waitForFunction(() => {
    const background = getComputedStyle(document.body).backgroundColor;
    return background === document.querySelector<HTMLMetaElement>("meta[name=theme-color]")?.content;
  });
});

test("whoever signs out stands at the sign-in page", async () => {
  const page = await openClient({ account: "hana", path: "/settings" });
  await button(page, "Sign out").click();
  await page.locator("dialog").getByRole("button", { name: "Sign out", exact: true }).click();
  await expect.poll(() => page.url()).toContain("/login");
  await page.getByLabel("Username or email").waitFor();
});

test("whoever stays for an unsent message when the browser asks can go on using what was to leave the page", async () => {
  const page = await openClient({ account: "marta", path: "/messages" });
  await page.locator(".convo-row", { hasText: "@otto.test" }).click();
  await shown(page).locator("chat-input [contenteditable]").click();
  await page.keyboard.type("Not sent yet");
  // Links move within the loaded client, so the unsent text stays with the page until the reload
  // is tried.
  await page.getByRole("link", { name: "Settings" }).first().click();
  await shown(page).getByRole("link", { name: "Advanced" }).click();
  await shown(page).getByRole("combobox", { name: "App View" }).selectOption("Blacksky");
  const questions: string[] = [];
  // With a listener attached, Playwright no longer closes dialogs by itself, so this one has to
  // answer or the page would hang. Dismissing a beforeunload question means staying.
  page.on("dialog", (dialog) => {
    questions.push(dialog.type());
    void dialog.dismiss();
  });
  await button(page, "Save and reload").click();
  await expect.poll(() => questions).toEqual(["beforeunload"]);
  // Seeing the button disabled first shows that the press took hold. Asking just for an enabled
  // one could pass before anything had happened.
  await expect.poll(() => button(page, "Save and reload").isDisabled()).toBe(true);
  await expect.poll(() => button(page, "Save and reload").isEnabled()).toBe(true);
  // Two steps back undo the two links followed, from Advanced to Settings and from there to the
  // conversation.
  await page.goBack();
  await page.goBack();
  await shown(page).getByText("Not sent yet").waitFor();
});
