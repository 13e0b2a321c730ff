import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";

test("the home feed comes by itself; Back from a note leads to where the reader stood", async () => {
  const page = await openClient({ account: "juno" });
  const cards = page.locator(".note-card");
  await cards.nth(3).waitFor();
  const note = cards.filter({ hasText: "weathervane turns again" }).first();
  await note.locator(".content").click();
  await page.locator(".content-plain", { hasText: "Is the bakery north" }).waitFor();
  await page.goBack();
  await expect.poll(() => note.isVisible()).toBe(true);
});
