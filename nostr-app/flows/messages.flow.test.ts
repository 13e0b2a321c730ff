/*
 * Plays private messages between people made up for each test, on a relay made up for it too, so
 * nothing is left over from earlier runs. A newcomer is created, opened in a signed-in browser and
 * taken through the first setup, after which the small helpers write and search as a user would.
 * The tests follow a conversation with a picture, the move to a second device with an export, and
 * a draft that outlives the browser. What the relay holds is read or wiped directly, beside the
 * pages.
 */
import { randomUUID } from "node:crypto";
import { buffer } from "node:stream/consumers";
import { npubEncode, nsecEncode } from "nostr-tools/nip19";
import { generateSecretKey, getPublicKey } from "nostr-tools/pure";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { RelayControl } from "../../practice/nostr/control.ts";
import type { NostrNetwork, PracticeAccount } from "../../practice/nostr/index.ts";
import { getClient, openClient } from "../../tools/flow.ts";
import { createSignedInState } from "../../tools/signIn.ts";
import { client } from "../client.config.ts";
import { getPerson, openAgain } from "./accountSamples.ts";

const running = getClient<NostrNetwork>();

/** A relay that nobody else uses. */
const getRelay = () =>
  new RelayControl((running.urls.relays.ordinary ?? "").replace(/\/\/[^.]+/, `//flow-${randomUUID()}`));

/** Somebody whom no relay has heard of, also when a test runs again. */
function createNewcomer(): PracticeAccount {
  const key = generateSecretKey();
  const pubkey = getPublicKey(key);
  // The public key makes the name unique, and the name is what openMessages signs in by.
  const name = `newcomer ${pubkey}`;
  return { name, displayName: name, pubkey, npub: npubEncode(pubkey), nsec: nsecEncode(key) };
}

async function openMessages(account: PracticeAccount): Promise<Page> {
  // The newcomer isn't among the accounts of the running network, so the list is replaced by one
  // that holds only this account.
  const storageState = await createSignedInState(client, { ...running, accounts: [account] }, account.name);
  return openClient({ path: "/?page=dms", context: { storageState } });
}

/** The way of somebody who has never had private messages. */
async function setUp(account: PracticeAccount, relay: RelayControl): Promise<Page> {
  const page = await openMessages(account);
  await page.getByPlaceholder("wss://").fill(relay.url);
  await page.getByRole("button", { name: "Add", exact: true }).click();
  await page.getByRole("button", { name: "Save and Continue" }).click();
  await page.getByText("No conversations yet").waitFor();
  return page;
}

/**
 * Returns once the text stands in the conversation. That doesn't mean it has been sent, so a test
 * that depends on the relay must wait further.
 */
async function write(page: Page, text: string): Promise<void> {
  const field = page.getByRole("textbox", { name: "Type a message..." });
  await field.fill(text);
  await field.press("Enter");
  await page.getByRole("log").getByText(text).waitFor();
}

async function writeFirst(page: Page, npub: string, text: string): Promise<void> {
  await page.getByRole("button", { name: "New Message" }).click();
  // These keys go to whatever has the focus, so the search field must have taken it after the
  // click.
  await page.keyboard.type(npub);
  await page.locator(".dm-search-results button").click();
  await write(page, text);
}

const openSettings = (page: Page) =>
  page.locator(".dm-bar").getByRole("button", { name: "Settings" }).click();

test("two newcomers find each other, talk, and exchange a picture", async () => {
  const relay = getRelay();
  const [owner, finder] = [createNewcomer(), createNewcomer()];
  // Both set up on the same relay before anyone writes, since each must have made known where
  // messages reach them.
  const [wilma, petra] = await Promise.all([setUp(owner, relay), setUp(finder, relay)]);
  await writeFirst(petra, owner.npub, "Is the ladder yours?");

  // The first message comes from a stranger to Wilma and therefore waits among the requests.
  await wilma.getByRole("tab", { name: "Requests" }).click();
  await wilma.locator(".conversation-preview > button").click();
  await wilma.getByRole("log").getByText("Is the ladder yours?").waitFor();
  await write(wilma, "It is. Proof follows.");
  // A screenshot serves as the picture because its width is known. Petra's side must report 1280,
  // while an image that hasn't loaded reports 0.
  await wilma.locator(".dm-composer input[type=file]").setInputFiles({
    name: "ladder.png",
    mimeType: "image/png",
    buffer: await wilma.screenshot(),
  });
  const send = wilma.getByRole("button", { name: "Send", exact: true });
  await expect.poll(() => send.isEnabled()).toBe(true);
  await send.click();

  await petra.getByRole("log").getByText("It is. Proof follows.").waitFor();
  await expect
    .poll(() => petra.locator(".dm-content img").evaluate((image) => Reflect.get(image, "naturalWidth")))
    .toBe(1280);
  // Relays learn neither who writes nor what.
  const kept = JSON.stringify(await relay.stored({ kinds: [1059] }));
  // The word is in the first message and in the name of the file, so one search covers both.
  expect(kept).not.toContain("ladder");
});

test("a second device gets the key from the first, and an export brings back what no relay has any more", async () => {
  const relay = getRelay();
  const owner = createNewcomer();
  const first = await setUp(owner, relay);
  await writeFirst(first, getPerson("edda").npub, "Keep this one.");
  // Otherwise it goes out at the next start, and relays have it again.
  await first.getByRole("log").getByLabel("Sending...").waitFor({ state: "detached" });
  // A fresh start leaves the open conversation, and the settings are reached from the list.
  await first.goto("/?page=dms");
  await openSettings(first);
  const download = first.waitForEvent("download");
  await first.getByRole("button", { name: "Export" }).click();
  // The file is read into memory here, to be handed to the other browser later.
  const file = await buffer(await (await download).createReadStream());
  // From here on only the first device and the file still have the message, so the second device
  // can't get it from the relay.
  await relay.forgetAll();

  const second = await openMessages(owner);
  const code = await second.locator(".pairing-code output").textContent();
  // Both devices must show the same code before the key is sent, which is the comparison a user
  // makes.
  await expect.poll(() => first.locator(".pairing-code output").textContent()).toBe(code);
  await first.getByRole("button", { name: "Send Key" }).click();
  // The empty list shows that the key has arrived while the history has not. Without this step the
  // import would prove less.
  await second.getByText("No conversations yet").waitFor();
  await openSettings(second);
  await second
    .locator("input[accept='.jsonl']")
    .setInputFiles({ name: "history.jsonl", mimeType: "application/jsonl", buffer: file });
  await second.getByText("Imported 1 messages").waitFor();
  await second.locator(".conversation-preview > button").click();
  await second.getByRole("log").getByText("Keep this one.").waitFor();
});

test("half a message, its files and what it answers are there again after the phone has ended the browser, in their tab only", async () => {
  const page = await setUp(createNewcomer(), getRelay());
  await writeFirst(page, getPerson("edda").npub, "The ladder is back.");
  await page.getByRole("log").getByText("The ladder is back.").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Reply" }).click();
  // Takes the tab as an argument because the same field is looked at in two of them.
  const findField = (tab: Page) => tab.getByRole("textbox", { name: "Type a message..." });
  await findField(page).pressSequentially("And the rope");
  const file = { name: "rope.txt", mimeType: "text/plain", buffer: Buffer.from("12 m") };
  await page.locator(".dm-composer input[type=file]").setInputFiles(file);
  // The button for removing a file exists only while the file is attached, so it stands for the
  // attachment.
  const findFile = (tab: Page) => tab.getByLabel("Remove rope.txt");
  await findFile(page).waitFor();

  // The second tab shares the storage of the first and shows the same address. A draft kept for
  // the address alone would turn up here too.
  const other = await page.context().newPage();
  await other.goto(page.url());
  await findField(other).waitFor();
  await openAgain(page);
  await expect.poll(() => findField(page).textContent()).toBe("And the rope");
  await page.locator(".dm-composer-reply").getByText("The ladder is back.").waitFor();
  await findFile(page).waitFor();
  // Both values are compared in one list, so a failure shows text and file together.
  expect([await findField(other).textContent(), await findFile(other).count()]).toEqual(["", 0]);

  await page.getByRole("button", { name: "Send", exact: true }).click();
  await page.getByRole("log").getByText("And the rope").waitFor();
  await page.getByRole("log").getByText("TXT").waitFor();
  // Once sent, the draft must be gone from storage as well. The message is awaited first, so the
  // field isn't read before the page is drawn.
  await openAgain(page);
  await page.getByRole("log").getByText("And the rope").waitFor();
  expect([await findField(page).textContent(), await findFile(page).count()]).toEqual(["", 0]);
});
