import type { Page } from "playwright-core";
import sharp from "sharp";
import { expect, test } from "vitest";
import { RelayControl } from "../../practice/nostr/control.ts";
import type { NostrNetwork } from "../../practice/nostr/index.ts";
import { getClient, openClient } from "../../tools/flow.ts";
import { getPerson, openAgain } from "./accountSamples.ts";

const { urls } = getClient<NostrNetwork>();
const relays = Object.entries(urls.relays).flatMap(([character, url]) =>
  character === "down" ? [] : [new RelayControl(url)],
);

/** The newest event of this kind that somebody has published. */
async function findNewest(person: string, kind: number) {
  const filter = { kinds: [kind], authors: [getPerson(person).pubkey] };
  const events = (await Promise.all(relays.map((relay) => relay.stored(filter)))).flat();
  return events.toSorted((a, b) => b.created_at - a.created_at)[0];
}
const readProfile = async (person: string): Promise<Record<string, unknown>> =>
  JSON.parse((await findNewest(person, 0))?.content ?? "{}");

const save = (page: Page) => page.getByRole("button", { name: "Save" }).click();

test("a form is as it was left after the phone has ended the browser", async () => {
  const page = await openClient({ account: "juno", path: "/profile-editor" });
  const bio = page.getByLabel("Bio");
  const first = await bio.inputValue();
  await bio.fill("Keeps bees");
  await openAgain(page);
  await expect.poll(() => bio.inputValue()).toBe("Keeps bees");
  await page.getByRole("button", { name: "Discard" }).click();
  await openAgain(page);
  await expect.poll(() => bio.inputValue()).toBe(first);
});

test("a profile gets a new portrait and website, and keeps all the rest", async () => {
  const before = await readProfile("kiri");
  const page = await openClient({ account: "kiri", path: "/profile-editor" });
  await page.getByLabel("Website", { exact: true }).fill("lamp.example/kiri ");
  // Another one in each run: the address of a file follows from its content.
  const background = `#${crypto.randomUUID().slice(0, 6)}`;
  const picture = await sharp({ create: { width: 40, height: 40, channels: 3, background } })
    .png()
    .toBuffer();
  const [chooser] = await Promise.all([
    page.waitForEvent("filechooser"),
    page.getByRole("button", { name: "Upload: Avatar URL" }).click(),
  ]);
  await chooser.setFiles({ name: "me.png", mimeType: "image/png", buffer: picture });
  await expect
    .poll(() => page.getByLabel("Avatar URL", { exact: true }).inputValue())
    .not.toBe(before.picture ?? "");
  const address = await page.getByLabel("Avatar URL", { exact: true }).inputValue();
  await save(page);
  await expect
    .poll(() => readProfile("kiri"))
    .toMatchObject({ ...before, website: "https://lamp.example/kiri", picture: address });
  // It closes by itself.
  await expect.poll(() => new URL(page.url()).pathname).not.toBe("/profile-editor");
});

test("media servers: one is added, preferred and taken out again", async () => {
  const page = await openClient({ account: "petra", path: "/settings/posts" });
  const server = `blobs-${crypto.randomUUID().slice(0, 8)}.example`;
  const getServers = async () =>
    (await findNewest("petra", 10063))?.tags.flatMap(([name, url]) => (name === "server" ? [url] : [])) ?? [];
  const before = await getServers();
  await page.getByPlaceholder("Enter Blossom server URL").fill(server);
  await page.keyboard.press("Enter");
  await expect.poll(getServers).toEqual([...before, `https://${server}/`]);
  await page.getByRole("button", { name: `Move to top: ${server}` }).click();
  await expect.poll(getServers).toEqual([`https://${server}/`, ...before]);
  await page.getByRole("button", { name: `Remove: ${server}` }).click();
  await expect.poll(getServers).toEqual(before);
});

test("whoever pastes something else than a wallet's address hears it", async () => {
  const page = await openClient({ account: "kiri", path: "/settings/wallet" });
  await page.getByText("Connect wallet via NWC").click();
  await page.getByText("NWC", { exact: true }).click();
  await page.locator("bc-modal input").fill("kiri@purse.example");
  await page.locator("bc-modal").getByText("Connect", { exact: true }).click();
  await page.getByText("Connect wallet: Invalid URL").waitFor();
});

test("a vault is connected by its code, pays for translations, and is gone when it is disconnected", async () => {
  const page = await openClient({ account: "kiri", path: "/duzero" });
  const [popup] = await Promise.all([
    page.waitForEvent("popup"),
    page.getByRole("button", { name: "Get code" }).click(),
  ]);
  const code = await popup.locator("output").textContent();
  await popup.close();
  await page.getByPlaceholder("Paste your one-time code here").fill(` ${code} `);
  await page.getByRole("button", { name: "Connect" }).click();
  await page.getByText("Duzero Vault connected!").waitFor();
  // Whoever reads this device's storage can't spend.
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain("secret=");

  const openSettings = async (name: string) => {
    await page.getByRole("button", { name: "Settings", exact: true }).click();
    await page.getByRole("button", { name, exact: true }).click();
  };
  await openSettings("Translation");
  const balance = page.locator(".translation-balance b");
  await expect.poll(() => balance.textContent()).toMatch(/\d/);
  const before = Number((await balance.textContent())?.replace(/\D/g, ""));
  await page.getByRole("button", { name: "Top up 1,000 sats" }).click();
  await page.getByText("Confirm Payment").waitFor();
  // Back closes what lies on top, and nothing else.
  await page.goBack();
  await page.getByText("Confirm Payment").waitFor({ state: "detached" });
  await page.getByRole("button", { name: "Top up 1,000 sats" }).click();
  await page.getByText("Confirm Payment").click();
  await expect
    .poll(async () => Number((await balance.textContent())?.replace(/\D/g, "")))
    .toBe(before + 100_000);

  await page.locator("bc-modal").getByRole("button").first().click();

  await openSettings("Wallet");
  const otherTab = await page.context().newPage();
  await otherTab.goto("/settings/wallet");
  await otherTab.getByRole("button", { name: "Disconnect Wallet" }).waitFor();
  await page.getByLabel("Default zap amount").fill("42");
  await page.getByRole("button", { name: "Disconnect Wallet" }).click();
  await page.getByRole("alertdialog").getByRole("button", { name: "Disconnect" }).click();
  await page.getByText("Connect wallet via NWC").waitFor();
  await otherTab.getByText("Connect wallet via NWC").waitFor();
  await page.reload();
  await page.getByText("Connect wallet via NWC").waitFor();
  expect(await page.evaluate(() => localStorage.getItem("defaultZapSats"))).toBe("42");
});
