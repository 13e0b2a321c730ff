/*
 * These browser flows follow somebody without a history: signing up and using the client at once,
 * leaving to save a new key, writing a first note, and logging in on a device that has seen
 * nothing of the account. The sign-up helper takes a page that shows the login samples to an
 * account of type nsec, and two of the flows build on it. The last flow needs no sign-up; it makes
 * its own key and places signed events on two practice relays before the page opens.
 */
import { finalizeEvent, generateSecretKey, getPublicKey } from "nostr-tools/pure";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { RelayControl } from "../../practice/nostr/control.ts";
import type { NostrNetwork } from "../../practice/nostr/index.ts";
import { getClient, openClient } from "../../tools/flow.ts";
import { expectAccount, getPerson, getSamples, openAgain, openLogin } from "./accountSamples.ts";

const { urls } = getClient<NostrNetwork>();
const { down = "", ordinary = "", second = "" } = urls.relays;

async function signUp(page: Page): Promise<void> {
  await getSamples(page).getByRole("button", { name: "Login" }).click();
  await page.getByRole("button", { name: "Create New Account" }).click();
  await page.getByLabel("I have safely backed up my private key").click();
  await page.getByRole("button", { name: "Continue" }).click();
  await page.getByRole("button", { name: "Complete Signup" }).click();
  await expectAccount(page, "nsec");
}

test("somebody new is asked nothing although a relay is dead: there is nothing to lose yet", async () => {
  const page = await openClient({ path: "/kit" });
  // Dialogs are noted and accepted, so a question does not stop the steps below. It makes the
  // comparison at the end fail instead, with its text in the output.
  const questions: string[] = [];
  page.on("dialog", (dialog) => {
    questions.push(dialog.message());
    void dialog.accept();
  });
  const relays = JSON.stringify([down, ordinary, second]);
  // Local storage belongs to the origin, so the page has to be open before the list can be
  // written. The reload then starts the client with it, the dead relay in first place.
  await page.evaluate((urls) => localStorage.setItem("defaultRelayUrls", urls), relays);
  await page.reload();
  await signUp(page);
  await page.goto(`/notes/${urls.events.greenWindow}`);
  await page.locator(".note-author-name").first().hover();
  const card = page.locator(".profile-card");
  await card.getByRole("button", { name: "Follow", exact: true }).click();
  await card.getByRole("button", { name: "Following" }).waitFor();
  // The card opened on hover; taking the pointer to the corner lets it go before the next button
  // is needed.
  await page.mouse.move(0, 0);
  await page.getByRole("button", { name: "Bookmark", exact: true }).first().click();
  await page.getByRole("button", { name: "Remove bookmark" }).first().waitFor();

  await page.getByRole("button", { name: "Messages", exact: true }).click();
  await page.locator(".dm-relays-suggestions button").last().click();
  await page.getByRole("button", { name: "Save and Continue" }).click();
  await page.getByText("Encryption key published").waitFor();
  // Compared only here, so that the follow, the bookmark and the message setup are covered as well
  // as the sign-up.
  expect(questions).toEqual([]);
});

test("who comes back from keeping the new key finds the same one, though the phone has ended the whole browser", async () => {
  const page = await openClient({ path: "/kit" });
  const readNewKey = async (tab: Page) => {
    await openLogin(tab, "Create New Account");
    // A trial click waits until the button could be clicked but does not click it, so the
    // clipboard stays as it is.
    await tab.getByRole("button", { name: "Copy to Clipboard" }).click({ trial: true });
    return tab.getByLabel("Your Private Key").inputValue();
  };
  const saved = await readNewKey(page);
  await page.reload();
  expect(await readNewKey(page)).toBe(saved);
  // Somebody else at this device must not get a key that the first one knows.
  const other = await page.context().newPage();
  // A new tab of the same context shares local storage with the first but has its own session
  // storage. A key kept for the whole origin would therefore show up here and fail the next line.
  await other.goto("/kit");
  expect(await readNewKey(other)).not.toBe(saved);
  await openAgain(page);
  expect(await readNewKey(page)).toBe(saved);
});

test("the first note of somebody who follows nobody stands on the home page, also the next time", async () => {
  const page = await openClient({ path: "/kit" });
  await signUp(page);
  await page.goto("/");
  const welcome = page.getByRole("heading", { name: "Welcome to Corvane!" });
  await welcome.waitFor();
  await page.getByRole("navigation").getByRole("button", { name: "Post", exact: true }).click();
  const editor = page.getByRole("dialog");
  await editor.getByRole("textbox", { name: "Write something..." }).fill("Good morning, harbour");
  await editor.getByRole("button", { name: "Post", exact: true }).click();
  const note = page.locator(".note-card").filter({ hasText: "Good morning, harbour" });
  await note.waitFor();
  // The count does not wait. It may be read at once because the note is already visible by then.
  expect(await welcome.count()).toBe(0);
  await page.reload();
  await note.waitFor();
});

test("on a new device nobody is said to follow no one while a relay that may have the list is silent", async () => {
  // A fresh key for each run means that no relay can hold a list of an earlier one.
  const key = generateSecretKey();
  const home = new RelayControl(ordinary);
  // The host gets the first eight hex digits of the public key, so each run has a far relay of its
  // own. This needs "//harbour." in the ordinary address: without it, replace returns the address
  // unchanged and both controls would mean the same relay.
  const far = new RelayControl(ordinary.replace("//harbour.", `//far-${getPublicKey(key).slice(0, 8)}.`));
  const sign = (kind: number, tags: string[][]) =>
    finalizeEvent({ kind, tags, content: "", created_at: Math.floor(Date.now() / 1000) - 60 }, key);
  // Kind 10002 is the list of somebody's relays. It stands on the ordinary relay and names both,
  // which is how a client can learn of the far one. The follow list, kind 3, goes to the far relay
  // alone.
  await home.publish(
    sign(
      10002,
      [home, far].map(({ url }) => ["r", url]),
    ),
  );
  await far.publish(sign(3, [["p", getPerson("edda").pubkey]]));
  // Silence begins after the follow list is stored there, and before the page opens.
  await far.behave({ isSilent: true });

  const page = await openClient({ path: "/kit" });
  await openLogin(page, "Private Key");
  await page.getByLabel("nsec or hex").fill(Buffer.from(key).toString("hex"));
  await page.getByLabel("nsec or hex").press("Enter");
  await expectAccount(page, "nsec");
  await page.goto("/");
  await page.getByRole("button", { name: "Explore" }).waitFor();
  expect(await page.getByRole("heading", { name: "Welcome to Corvane!" }).count()).toBe(0);
  // It may be silent for ever, and the others have answered.
  expect(await page.getByText("No relay answered").count()).toBe(0);
  // Once the far relay speaks, trying again has to bring notes, which shows that the list was
  // there all along.
  await far.behave({ isSilent: false });
  await page.getByRole("button", { name: "Try again" }).click();
  await page.locator(".note-card").first().waitFor();
});
