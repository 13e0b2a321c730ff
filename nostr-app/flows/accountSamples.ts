import type { Page } from "playwright-core";
import { expect } from "vitest";
import { RelayControl } from "../../practice/nostr/control.ts";
import type { NostrNetwork, PracticeAccount } from "../../practice/nostr/index.ts";
import { getClient } from "../../tools/flow.ts";

const { urls, accounts } = getClient<NostrNetwork>();

export function getPerson(name: string): PracticeAccount {
  const person = accounts.find((account) => account.name === name);
  if (!person) throw new Error(`Nobody is called ${name}`);
  return person;
}

export const getSamples = (page: Page) =>
  page.locator(".kit-sample", { has: page.getByRole("heading", { name: "Accounts", exact: true }) });

/** Waits until somebody with such a signer is logged in, or "nobody". */
export const expectAccount = (page: Page, signerType: string) =>
  expect.poll(() => getSamples(page).getByLabel("Current account").textContent()).toBe(signerType);

export async function openLogin(page: Page, method: string): Promise<void> {
  await getSamples(page).getByRole("button", { name: "Login" }).click();
  await page.getByRole("dialog").getByRole("button", { name: method }).click();
}

export async function say(page: Page, text: string): Promise<void> {
  await getSamples(page).getByLabel("Note").fill(text);
  await getSamples(page).getByRole("button", { name: "Publish" }).click();
}

/** Waits until somebody's note with this text has reached a relay. */
export async function expectNote(pubkey: string, text: string): Promise<void> {
  const relays = [urls.relays.ordinary, urls.relays.second].map((url = "") => new RelayControl(url));
  const getTexts = async () => {
    const notes = await Promise.all(relays.map((relay) => relay.stored({ kinds: [1], authors: [pubkey] })));
    return notes.flat().map(({ content }) => content);
  };
  await expect.poll(getTexts).toContain(text);
}

/** Loads the page as the browser of a phone does that was ended: the tab has its history, but no session storage. */
export async function openAgain(page: Page): Promise<void> {
  await page.addInitScript(() => sessionStorage.clear());
  await page.reload();
}
