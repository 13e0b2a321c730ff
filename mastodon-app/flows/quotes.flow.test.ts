import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";
import { actAs } from "./actAs.ts";

const getSheet = (page: Page) => page.locator("#modal-container .sheet").last();

/** Three posts of which each quotes the one before; gives the id of the first and the last. */
async function quoteInTurn(mark: string): Promise<string[]> {
  const ids: string[] = [];
  for (const [name, text] of [
    ["oda", "Lamps out"],
    ["ilse", "Because of the wind"],
    ["juno", "Of course"],
  ] as const) {
    const { id } = await actAs(name, "statuses", { status: `${text} ${mark}`, quoted_status_id: ids.at(-1) });
    ids.push(id);
  }
  return ids;
}

async function choose(page: Page, item: string): Promise<void> {
  await page.locator(".status-deck .hero").getByRole("button", { name: "More", exact: true }).first().click();
  await page.getByRole("menuitem", { name: item }).click();
}

test("quotes are unwrapped, listed and forbidden, and the choice stands when the sheet opens again", async () => {
  const mark = `mark${Date.now()}`;
  const [first, , last] = await quoteInTurn(mark);
  const page = await openClient({ account: "oda", path: `/#/s/${last}` });
  await choose(page, "Unwrap quote chain");
  await getSheet(page).getByText("The end.").waitFor();
  expect(await getSheet(page).locator(".quoted-post-item").count()).toBe(3);
  await page.keyboard.press("Escape");

  await page.goto(`/#/s/${first}`);
  await choose(page, "View Quotes");
  await getSheet(page).getByText(`Because of the wind ${mark}`).waitFor();
  await page.keyboard.press("Escape");

  await choose(page, "Quote settings");
  const choice = getSheet(page).getByRole("combobox");
  await choice.selectOption("Only you can quote");
  await getSheet(page).getByRole("button", { name: "Save" }).click();
  await page.getByText("Quote settings updated").waitFor();
  await choose(page, "Quote settings");
  expect(await choice.inputValue()).toBe("nobody");
});
