/*
 * Donates from the settings page, pays outside of it, and looks for the thanks and for the donor's
 * message in the list of supporters.
 */
import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";
import { payElsewhere } from "./payElsewhere.ts";

test("who donates is thanked, and stands among the supporters, also after leaving their page at once", async () => {
  const page = await openClient({ account: "juno", path: "/settings" });
  await page.getByRole("button", { name: "Donate 10000 sats" }).click();
  const dialog = page.getByRole("dialog");
  // The random part tells this donation from those of earlier runs.
  const message = `For the kettle ${crypto.randomUUID().slice(0, 8)}`;
  await dialog.getByLabel("Leave a message (optional)").fill(message);
  await dialog.getByRole("button", { name: "Donate 10000 sats" }).click();
  await payElsewhere(page);
  await page.getByText("Thank you for supporting Corvane!").waitFor();
  await expect.poll(() => page.locator(".donation-form").count()).toBe(0);
  // Each try leaves the settings and returns, so the list is opened anew until it has the message
  // exactly once.
  await expect
    .poll(async () => {
      for (const name of ["Home", "Settings"]) await page.getByRole("button", { name, exact: true }).click();
      await page.locator(".supporter").first().waitFor();
      return page.locator(".supporter", { hasText: message }).count();
    })
    .toBe(1);
});
