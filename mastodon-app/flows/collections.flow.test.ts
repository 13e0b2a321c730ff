import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { resolveLocalhostNames } from "../../practice/shared/localhostNames.ts";
import { openClient } from "../../tools/flow.ts";

const getSheet = (page: Page) => page.locator("#modal-container .sheet").last();

/**
 * The server does the first thing it is asked for while `work` runs, but nobody hears of it. A connection that ends without an answer
 * would not do: the browser itself sends such a request again.
 */
async function loseAnswer(page: Page, method: string, path: RegExp, work: () => Promise<void>) {
  let isLost = false;
  resolveLocalhostNames();
  await page.route(path, async (route) => {
    const request = route.request();
    if (isLost || request.method() !== method) return route.fallback();
    isLost = true;
    const { authorization = "" } = request.headers();
    const headers = { authorization, "Content-Type": "application/json" };
    await fetch(request.url(), { method, headers, body: request.postData() });
    await route.abort("timedout");
  });
  await work();
  await page.unroute(path);
}

test("a collection is made once, filled, changed and deleted, also when answers get lost", async () => {
  const name = `Lamps ${Date.now()}`;
  const page = await openClient({ account: "oda" });
  const ownId = await page.evaluate(() => JSON.parse(localStorage.accounts)[0].info.id);
  await page.goto(`/#/a/${ownId}/c`);
  await page.getByRole("button", { name: "New collection" }).click();
  await expect.poll(() => page.evaluate(() => document.activeElement?.getAttribute("name"))).toBe("name");
  await page.keyboard.type(name);
  await getSheet(page).getByLabel("Description").fill("Everything that shines");
  await getSheet(page).getByLabel("Language").selectOption("de");
  await loseAnswer(page, "POST", /\/api\/v1\/collections$/, async () => {
    await getSheet(page).getByRole("button", { name: "Create" }).click();
    await page.getByText("No accounts in this collection yet.").waitFor();
  });
  const address = page.url();

  await page.getByRole("button", { name: "Add account" }).click();
  const search = page.getByPlaceholder("Search accounts");
  await expect.poll(() => search.evaluate((field) => field === document.activeElement)).toBe(true);
  await search.fill("nobody has this name");
  await search.press("Enter");
  await page.getByText("No accounts found.").waitFor();
  await search.fill("ilse");
  await search.press("Enter");
  const add = getSheet(page).getByRole("button", { name: "Add", exact: true }).first();
  await loseAnswer(page, "POST", /\/items$/, async () => {
    await add.click();
    await page.getByText(/added to collection/).waitFor();
  });
  await page.keyboard.press("Escape");
  await page.keyboard.press("Escape");
  await page.locator(".members li").waitFor();

  await page.getByRole("button", { name: "More", exact: true }).click();
  await page.getByRole("menuitem", { name: "Edit" }).click();
  await getSheet(page).getByLabel("Description").fill("");
  await getSheet(page).getByLabel("Language").selectOption("");
  await getSheet(page).getByRole("button", { name: "Save" }).click();
  await getSheet(page).waitFor({ state: "detached" });
  await page.reload();
  await page.locator(".members li").waitFor();
  expect(await page.getByText("Everything that shines").count()).toBe(0);
  await page.getByRole("button", { name: "More", exact: true }).click();
  await page.getByRole("menuitem", { name: "Edit" }).click();
  expect(await getSheet(page).getByLabel("Language").inputValue()).toBe("");

  await loseAnswer(page, "DELETE", /\/api\/v1\/collections\//, async () => {
    await getSheet(page).getByRole("button", { name: "Delete…" }).click();
    await page.getByRole("menuitem", { name: "Delete this collection?" }).click();
    await page.waitForURL(/\/c$/);
  });
  await page.locator("#account-collections-page").waitFor();
  await expect.poll(() => page.getByText(name).count()).toBe(0);
  await page.goto(address);
  await page.getByText("It doesn't exist, or only some people may see it.").waitFor();
});
