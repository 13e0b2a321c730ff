import { decode } from "nostr-tools/nip19";
import { type EventTemplate, finalizeEvent } from "nostr-tools/pure";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { RelayControl } from "../../practice/nostr/control.ts";
import type { NostrNetwork, PracticeAccount } from "../../practice/nostr/index.ts";
import { getClient, openClient } from "../../tools/flow.ts";

const { urls, accounts } = getClient<NostrNetwork>();
const PASSWORD = "open sesame";

function getPerson(name: string): PracticeAccount {
  const person = accounts.find((account) => account.name === name);
  if (!person) throw new Error(`Nobody is called ${name}`);
  return person;
}

const getSamples = (page: Page) =>
  page.locator(".kit-sample", { has: page.getByRole("heading", { name: "Accounts", exact: true }) });

/** Waits until somebody with such a signer is logged in, or "nobody". */
const expectAccount = (page: Page, signerType: string) =>
  expect.poll(() => getSamples(page).getByLabel("Current account").textContent()).toBe(signerType);

async function openLogin(page: Page, method: string): Promise<void> {
  await getSamples(page).getByRole("button", { name: "Login" }).click();
  await page.getByRole("dialog").getByRole("button", { name: method }).click();
}

/** Presses a button that opens a window of its own, and another one in there. */
async function answerWindow(page: Page, press: string, answer: string): Promise<void> {
  const opening = page.context().waitForEvent("page");
  await page.getByRole("button", { name: press }).click();
  const window = await opening;
  await window.getByRole("button", { name: answer }).click();
}

async function say(page: Page, text: string): Promise<void> {
  await getSamples(page).getByLabel("Note").fill(text);
  await getSamples(page).getByRole("button", { name: "Publish" }).click();
}

async function getNotes({ pubkey }: PracticeAccount): Promise<string[]> {
  const relays = [urls.relays.ordinary, urls.relays.second].map((url = "") => new RelayControl(url));
  const notes = await Promise.all(relays.map((relay) => relay.stored({ kinds: [1], authors: [pubkey] })));
  return notes.flat().map(({ content }) => content);
}

interface Road {
  name: string;
  person: string;
  signerType: string;
  logIn: (page: Page, person: PracticeAccount) => Promise<void>;
  /** What is asked for once more after a reload. */
  comeBack?: (page: Page) => Promise<void>;
}

const ROADS: Road[] = [
  {
    name: "a key",
    person: "sten",
    signerType: "nsec",
    async logIn(page, { nsec }) {
      await openLogin(page, "Private Key");
      await page.getByLabel("nsec or hex").fill(nsec);
      await page.getByLabel("nsec or hex").press("Enter");
    },
  },
  {
    name: "a key with a password",
    person: "greta",
    signerType: "ncryptsec",
    async logIn(page, { nsec }) {
      await openLogin(page, "Private Key");
      await page.getByLabel("nsec or hex").fill(nsec);
      await page.getByLabel("password", { exact: true }).fill(PASSWORD);
      await page.getByLabel("password", { exact: true }).press("Enter");
    },
    async comeBack(page) {
      await page.getByRole("dialog").getByLabel("Password").fill(PASSWORD);
      await page.getByRole("button", { name: "Confirm" }).click();
    },
  },
  {
    name: "an extension",
    person: "dag",
    signerType: "nip-07",
    async logIn(page, { nsec, pubkey }) {
      const { data: key } = decode(nsec as `nsec1${string}`);
      await page.exposeFunction("signNote", (draft: EventTemplate) => finalizeEvent(draft, key));
      await page.addInitScript(`nostr = { getPublicKey: async () => "${pubkey}", signEvent: signNote }`);
      await page.reload();
      await openLogin(page, "Login with Browser Extension");
    },
  },
  {
    name: "a remote signer",
    person: "juno",
    signerType: "bunker",
    async logIn(page, { bunkerUrl = "" }) {
      await openLogin(page, "Remote signer");
      await page.getByLabel("bunker://...").fill(bunkerUrl);
      await page.getByLabel("bunker://...").press("Enter");
    },
  },
  {
    name: "a remote signer that asks first",
    person: "teo",
    signerType: "bunker",
    async logIn(page, { bunkerUrl = "" }) {
      await openLogin(page, "Remote signer");
      await page.getByLabel("bunker://...").fill(bunkerUrl);
      await answerWindow(page, "Login", "Allow this client to sign");
    },
  },
  {
    name: "a remote signer that has read the code",
    person: "edda",
    signerType: "bunker",
    async logIn(page) {
      await openLogin(page, "Remote signer");
      const uri = await page.getByRole("link", { name: "Open with Nostr signer app" }).getAttribute("href");
      const signer = await page.context().newPage();
      await signer.goto(urls.services.replace("//", "//signer."));
      await signer.getByLabel("Account").selectOption("edda");
      await signer.getByLabel("Address that the client shows").fill(uri ?? "");
      await signer.getByRole("button", { name: "Connect" }).click();
    },
  },
  {
    name: "Google",
    person: "ivo",
    signerType: "bunker",
    async logIn(page, { email = "" }) {
      await openLogin(page, "Google");
      await answerWindow(page, "Continue with Google", email);
    },
  },
];

test.each(ROADS)(
  "with $name: in, a note, a reload, another note, and out",
  async ({ name, person: personName, signerType, logIn, comeBack }) => {
    const person = getPerson(personName);
    const page = await openClient({ path: "/kit" });
    await logIn(page, person);
    await expectAccount(page, signerType);
    await say(page, `${name}: in`);
    await expect.poll(() => getNotes(person)).toContain(`${name}: in`);
    await page.reload();
    await comeBack?.(page);
    await expectAccount(page, signerType);
    await say(page, `${name}: back`);
    await expect.poll(() => getNotes(person)).toContain(`${name}: back`);
    await getSamples(page).getByRole("button", { name: "Logout" }).click();
    await expectAccount(page, "nobody");
    await page.reload();
    await expectAccount(page, "nobody");
  },
);
