import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";

test("the home feed comes by itself; Back from a note leads to where the reader stood", async () => {
  const page = await openClient({ account: "juno" });
  const cards = page.locator(".note-card");
  await cards.nth(3).waitFor();
  const note = cards.filter({ hasText: "weathervane turns again" }).first();
  // What other flows have written may stand above it.
  const goOn = () => page.evaluate(() => window.scrollBy(0, 600));
  await expect.poll(async () => (await note.isVisible()) || (await goOn()), { timeout: 30_000 }).toBe(true);
  await note.getByText("weathervane turns again").click({ position: { x: 5, y: 5 } });
  await page.locator(".content-plain", { hasText: "Is the bakery north" }).waitFor();
  await page.goBack();
  await expect.poll(() => note.isVisible()).toBe(true);
});

test("Back closes a picture, and the feed that one came to first stays where it is", async () => {
  const page = await openClient({ account: "juno", viewport: { width: 390, height: 800 } });
  const picture = page.locator(".note-card").getByRole("button", { name: "Image" }).first();
  const getTop = () => page.evaluate(() => window.scrollY);
  await picture.waitFor();
  await page.evaluate(() => window.scrollTo(0, 150));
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
