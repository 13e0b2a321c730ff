import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { NostrNetwork } from "../../practice/nostr/index.ts";
import { getClient, openClient } from "../../tools/flow.ts";

const { urls } = getClient<NostrNetwork>();
const path = `/relays/${encodeURIComponent(urls.relays.members ?? "")}`;

const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();

test("a member leaves a relay, is turned away without a code, and comes back with that of another member", async () => {
  const [page, other] = await Promise.all([
    openClient({ account: "teo", path }),
    openClient({ account: "amara", path }),
  ]);
  page.on("dialog", (question) => question.accept());
  const share = page.getByRole("button", { name: "Share something on this Relay" });
  await share.waitFor();
  await press(page, "Leave");
  await page.getByRole("button", { name: "Request to Join Relay" }).waitFor();
  await page.reload();
  await page.getByRole("button", { name: "Try loading more" }).waitFor();
  await press(page, "Request to Join Relay");
  await page.getByText("an invite code is needed").waitFor();
  expect(await share.count()).toBe(0);

  await press(other, "Get Invite Code");
  const code = await other.getByLabel("Invite Code", { exact: true }).inputValue();
  await page.getByPlaceholder("Enter invite code").fill(code);
  await press(page, "Send Request");
  await share.waitFor();
  await page.locator(".layout-page:not([hidden]) .note-card").first().waitFor();
});
