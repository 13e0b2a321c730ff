import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { NostrNetwork } from "../../practice/nostr/index.ts";
import { getClient, openClient } from "../../tools/flow.ts";

const openNote = (account: string, note: string) =>
  openClient({ account, path: `/notes/${getClient<NostrNetwork>().urls.events[note]}` });

test("a vote counts at once, and is still there after a reload", async () => {
  const page = await openNote("juno", "benchPoll");
  const count = page.locator(".poll-foot", { hasText: /\d+ votes/ });
  const readCount = async () => Number.parseInt(await count.innerText(), 10);
  await count.waitFor();
  await expect.poll(readCount, { timeout: 20_000 }).toBeGreaterThan(0);
  const before = await readCount();
  await page.getByRole("button", { name: "Facing the gate" }).click();
  await page.getByRole("button", { name: "Vote", exact: true }).click();
  await expect.poll(readCount).toBe(before + 1);
  await page.reload();
  await expect.poll(readCount).toBe(before + 1);
  expect(await page.getByRole("button", { name: "Facing the gate" }).isDisabled()).toBe(true);
});

/** Somebody pays what the window asks for with a wallet of another device. */
async function payElsewhere(page: Page): Promise<void> {
  const invoice = await page.locator("bc-payment").getAttribute("invoice");
  const address = `${getClient<NostrNetwork>().urls.services.replace("localhost", "purse.localhost")}/settle`;
  await page.evaluate(
    ([url = "", body = ""]) => fetch(url, { method: "POST", body }),
    [address, invoice ?? ""],
  );
}

test("a zap that is paid with another wallet shows under the note, once", async () => {
  const page = await openNote("juno", "greenWindow");
  const button = page.locator(".zap-button").first();
  await expect.poll(() => button.isEnabled(), { timeout: 20_000 }).toBe(true);
  await button.click();
  await page.getByRole("button", { name: "2.1k", exact: true }).click();
  await page.getByLabel("Comment").fill("For the window");
  await page.getByRole("button", { name: "Zap 2100 sats" }).click();
  await payElsewhere(page);
  const zap = page.locator(".zap-chip", { hasText: "For the window" });
  await zap.waitFor();
  await page.reload();
  await zap.waitFor();
  expect(await zap.count()).toBe(1);
});
