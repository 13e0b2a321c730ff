import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { RelayControl } from "../../practice/nostr/control.ts";
import type { NostrNetwork } from "../../practice/nostr/index.ts";
import { finalizeEvent, generateSecretKey } from "../../practice/nostr/signing.ts";
import { getClient, openClient } from "../../tools/flow.ts";
import { getPerson } from "./accountSamples.ts";

const { urls } = getClient<NostrNetwork>();
const path = `/relays/${encodeURIComponent(urls.relays.members ?? "")}`;

/** Nobody has asked for a relay that an address has brought: it doesn't learn who comes before they want it. */
const logIn = (page: Page) => page.locator(".feed-end").getByRole("button", { name: "Login" }).click();
const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();
async function enterKey(page: Page, name: string): Promise<void> {
  await page.getByRole("dialog").getByRole("button", { name: "Private Key" }).click();
  await page.getByLabel("nsec or hex").fill(getPerson(name).nsec);
  await page.getByLabel("nsec or hex").press("Enter");
}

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
  await logIn(page);
  await page.getByRole("button", { name: "Try loading more" }).waitFor();
  await press(page, "Request to Join Relay");
  await page.getByText("an invite code is needed").waitFor();
  expect(await share.count()).toBe(0);

  // It is among her own relays, which may know her.
  await other.locator(".layout-page:not([hidden]) .note-card").first().waitFor();
  await press(other, "Get Invite Code");
  const code = await other.getByLabel("Invite Code", { exact: true }).inputValue();
  await page.getByPlaceholder("Enter invite code").fill(code);
  await press(page, "Send Request");
  await share.waitFor();
  await page.locator(".layout-page:not([hidden]) .note-card").first().waitFor();
});

test.each([
  ["/?r=", "trap"],
  ["/relays/", "snare"],
])(
  "a site that leads to its own relay by %s learns who comes when they log in there",
  async (start, name) => {
    const relay = new RelayControl((urls.relays.ordinary ?? "").replace("harbour", name));
    const created_at = Math.floor(Date.now() / 1000);
    await relay.publish(
      finalizeEvent({ kind: 1, created_at, tags: [], content: "Come in" }, generateSecretKey()),
    );
    let heard = "";
    const listen = async () => {
      heard += JSON.stringify(await relay.seen());
      return heard;
    };
    const { pubkey } = getPerson("teo");
    const page = await openClient({ account: "teo", path: start + encodeURIComponent(relay.url) });
    const note = page.locator(".layout-page:not([hidden])").getByText("Come in");
    await note.waitFor();
    // Its reviews, and what others have done with the note.
    for (const question of ["31987", '"#e"']) await expect.poll(listen).toContain(question);
    expect(heard).not.toContain(pubkey);

    await relay.behave({ demandsAuth: true });
    await page.reload();
    await page.getByText("This relay needs a login").waitFor();
    expect(await listen()).not.toContain(pubkey);
    await logIn(page);
    await note.waitFor();
    expect(await listen()).toContain(pubkey);

    await page.reload();
    await note.waitFor();

    // Its owner would know that both accounts are one person's.
    await page.locator(".account-button").click();
    await page.getByRole("menuitem", { name: "Add an Account" }).click();
    await enterKey(page, "amara");
    await page.getByText("This relay needs a login").waitFor();
    expect(await listen()).not.toContain(getPerson("amara").pubkey);
    await logIn(page);
    await expect.poll(listen).toContain(getPerson("amara").pubkey);
  },
);

test("a visitor who presses 'Login' for a members' relay reads it once logged in", async () => {
  const page = await openClient({ path });
  const dialog = page.getByRole("dialog");
  await dialog.getByRole("button", { name: "Private Key" }).waitFor();
  await page.keyboard.press("Escape");
  await dialog.waitFor({ state: "detached" });
  await logIn(page);
  await enterKey(page, "teo");
  await page.locator(".layout-page:not([hidden]) .note-card").first().waitFor();
});
