import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { moveMouseOn } from "../../tools/moveMouseOn.ts";
import { PATIENCE_MS } from "../../tools/patience.ts";
import { getNetwork } from "./network.ts";
import { APP_URL, DATA_SERVER_URL, type OauthNetwork, signIn, startOauthNetwork } from "./oauthNetwork.ts";

let network: OauthNetwork;
beforeAll(async () => {
  network = await startOauthNetwork(getNetwork().settings);
});
afterAll(() => network?.stop());

async function createAccount(page: Page, handle: string): Promise<void> {
  const status = await page.evaluate(
    async ([url, body]) => {
      const headers = { "content-type": "application/json" };
      return (await fetch(`${url}/xrpc/com.atproto.server.createAccount`, { method: "POST", headers, body }))
        .status;
    },
    [
      DATA_SERVER_URL,
      JSON.stringify({ handle, email: `${handle}@practice.test`, password: "practice" }),
    ] as const,
  );
  expect(status).toBe(200);
}

async function signInAs(page: Page, handle: string): Promise<void> {
  await signIn(page, { handle, password: "practice" });
  await expect.poll(() => page.url()).toContain(`${APP_URL}/`);
  await page.getByRole("button", { name: "New Post" }).waitFor();
}

/** Names the accounts from the top, as the sheet lists them. */
async function openSwitcher(page: Page): Promise<string[]> {
  await page.locator(".sidebar-avatar").hover();
  await page.mouse.down();
  const sheet = page.getByRole("dialog", { name: "Switch account" });
  await sheet.waitFor();
  await page.mouse.up();
  // The first click right after a long press counts as its end.
  await sheet.getByRole("heading").click();
  await expect.poll(() => sheet.locator(".account-row-handle").count()).toBeGreaterThan(0);
  return sheet.locator(".account-row-handle").allInnerTexts();
}

test("two accounts share a browser, and a press leads from one to the other", async () => {
  const context = await network.browser.newContext({
    ignoreHTTPSErrors: true,
    viewport: { width: 1280, height: 800 },
  });
  context.setDefaultTimeout(PATIENCE_MS);
  await context.addInitScript(moveMouseOn);
  onTestFinished(() => context.close());
  const page = await context.newPage();
  await page.goto(`${APP_URL}/login`);
  await createAccount(page, "pia.test");
  await signInAs(page, network.account.handle);
  await page.goto(`${APP_URL}/notifications`);

  expect(await openSwitcher(page)).toEqual(["@olga.test"]);
  await page.getByRole("button", { name: "Add account" }).click();
  await expect.poll(() => page.url()).toBe(`${APP_URL}/login?addAccount=1&returnTo=%2Fnotifications`);
  await signInAs(page, "pia.test");
  expect(page.url()).toBe(`${APP_URL}/notifications`);

  const otherTab = await context.newPage();
  await otherTab.goto(APP_URL);
  await otherTab.getByRole("button", { name: "New Post" }).waitFor();

  expect(await openSwitcher(page)).toEqual(["@pia.test", "@olga.test"]);
  const reloaded = page.waitForEvent("load");
  await page.getByRole("button", { name: "@olga.test" }).click();
  await reloaded;
  await page.getByRole("button", { name: "New Post" }).waitFor();
  expect(await openSwitcher(page)).toEqual(["@olga.test", "@pia.test"]);
  // The other tab still shows, and posts as, the account that it was opened with; so does what is opened from it.
  const opening = context.waitForEvent("page");
  await otherTab
    .locator('a[href="/notifications"]')
    .first()
    .click({ modifiers: ["ControlOrMeta"] });
  const opened = await opening;
  await opened.getByRole("button", { name: "New Post" }).waitFor();
  expect(await openSwitcher(opened)).toEqual(["@pia.test", "@olga.test"]);
  expect(await openSwitcher(otherTab)).toEqual(["@pia.test", "@olga.test"]);
});
