import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";

const getPicturedNote = (page: Page) =>
  page.locator(".note-card").filter({ hasText: "weathervane turns again" }).first();

/** Reads on until it is there: what other flows have written may stand above it. */
async function readOnTo(target: Locator): Promise<void> {
  const goOn = () => target.page().evaluate(() => window.scrollBy(0, 600));
  await expect.poll(async () => (await target.isVisible()) || (await goOn())).toBe(true);
}

test("the home feed comes by itself; Back from a note leads to where the reader stood", async () => {
  const page = await openClient({ account: "juno" });
  await page.locator(".note-card").nth(3).waitFor();
  const note = getPicturedNote(page);
  await readOnTo(note);
  await note.getByText("weathervane turns again").click({ position: { x: 5, y: 5 } });
  await page.locator(".content-plain", { hasText: "Is the bakery north" }).waitFor();
  await page.goBack();
  await expect.poll(() => note.isVisible()).toBe(true);
});

test("Home, pressed over an open note, shows the feed from its top", async () => {
  const page = await openClient({ account: "juno", viewport: { width: 390, height: 800 } });
  const scrollDown = () =>
    page.evaluate(() => {
      window.scrollTo(0, 2000);
      return window.scrollY;
    });
  await expect.poll(scrollDown).toBe(2000);
  // In one step, since the list may grow meanwhile. A quoted note that is still to come opens nothing.
  await page.evaluate(() => {
    const cards = document.querySelectorAll<HTMLElement>(".note-card");
    cards[cards.length - 1]?.click();
  });
  await page.locator(".note-page-note").waitFor();
  await page.getByRole("button", { name: "Home", exact: true }).click();
  await page.locator(".note-page-note").waitFor({ state: "detached" });
  await expect.poll(() => page.evaluate(() => window.scrollY)).toBe(0);
});

test("Back closes a picture, and the feed that one came to first stays where it is", async () => {
  const page = await openClient({ account: "juno", viewport: { width: 390, height: 800 } });
  const picture = getPicturedNote(page).getByRole("button", { name: "Image" });
  const getTop = () => page.evaluate(() => window.scrollY);
  await readOnTo(picture);
  // In the middle of the window, so that the click doesn't scroll; the first notes alone may not fill it.
  const showPicture = () =>
    picture.evaluate((element) => window.scrollBy(0, element.getBoundingClientRect().top - 200));
  await expect.poll(() => showPicture().then(getTop)).toBeGreaterThan(0);
  await picture.click();
  const closing = page.getByRole("button", { name: "Close" });
  await closing.waitFor();
  expect(await getTop()).toBeGreaterThan(0);
  await page.goBack();
  await closing.waitFor({ state: "detached" });
  await expect.poll(() => page.evaluate(() => history.state.position)).toBe(1);
  // New notes may have come above meanwhile.
  expect(await getTop()).toBeGreaterThan(0);
});
