import type { Page } from "playwright-core";
import type { NostrNetwork } from "../../practice/nostr/index.ts";
import { getClient } from "../../tools/flow.ts";

/** Somebody pays what the window asks for with a wallet of another device. */
export async function payElsewhere(page: Page): Promise<void> {
  const invoice = await page.locator("bc-payment").getAttribute("invoice", { timeout: 20_000 });
  const address = `${getClient<NostrNetwork>().urls.services.replace("localhost", "purse.localhost")}/settle`;
  await page.evaluate(
    ([url = "", body = ""]) => fetch(url, { method: "POST", body }),
    [address, invoice ?? ""],
  );
}
