/*
 * Takes a client through its ways of logging in, in a real browser and against a practice network.
 * A table of roads holds what differs between them, and one test runs each road through login, a
 * note, mostly a reload with a second note, and logout. A note is looked up by the public key of
 * the person, so a login counts only if signing works with the right key. Windows and signers are
 * further pages of the same browser context, which is how the helpers find them. The tests after
 * the table cover what doesn't fit it: a new account, a signer in trouble, the camera, a key in
 * the address, a lost network and a second tab.
 */
import { decode } from "nostr-tools/nip19";
import { type EventTemplate, finalizeEvent, getPublicKey } from "nostr-tools/pure";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { RelayControl } from "../../practice/nostr/control.ts";
import type { NostrNetwork, PracticeAccount } from "../../practice/nostr/index.ts";
import { getClient, openClient } from "../../tools/flow.ts";
import { expectAccount, expectNote, getPerson, getSamples, openLogin, say } from "./accountSamples.ts";

const { urls } = getClient<NostrNetwork>();
const PASSWORD = "open sesame";

/** Presses a button that opens a window of its own, and another one in there. */
async function answerWindow(page: Page, press: string, answer: string): Promise<void> {
  // The wait begins before the click, since a window that opens at once would otherwise be missed.
  // It is awaited only after the click, or nothing would ever open.
  const opening = page.context().waitForEvent("page");
  await page.getByRole("button", { name: press }).click();
  const window = await opening;
  await window.getByRole("button", { name: answer }).click();
}

/** Hands a client's address to Edda's signer. */
async function showToSigner(page: Page, uri: string): Promise<void> {
  const signer = await page.context().newPage();
  await signer.goto(urls.services.replace("//", "//signer."));
  await signer.getByLabel("Account").selectOption("edda");
  await signer.getByLabel("Address that the client shows").fill(uri);
  await signer.getByRole("button", { name: "Connect" }).click();
  // Closing the page earlier could cut off the signer while it still connects.
  await signer.getByText("The client may sign").waitFor();
  await signer.close();
}

/**
 * One row of the table. The person is a name for getPerson, and signerType is what the page must
 * show once the login is through. logIn returns after its last press or click, so the test has to
 * wait for the account itself. Without comeBack the reload and the second note are skipped
 * altogether.
 */
interface Road {
  name: string;
  person: string;
  signerType: string;
  logIn: (page: Page, person: PracticeAccount) => Promise<void>;
  /** What is asked for once more after a reload. It is left out where another road leaves the same behind. */
  comeBack?: (page: Page) => Promise<void>;
}

/**
 * Not the same as leaving comeBack out: the page is still reloaded and must sign a second note,
 * but nothing is typed in between.
 */
const askNothing = async () => {};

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
      // Labels match by part and in any case unless told otherwise, so exact keeps other fields
      // that mention a password out of it.
      await page.getByLabel("password", { exact: true }).fill(PASSWORD);
      await page.getByLabel("password", { exact: true }).press("Enter");
    },
    async comeBack(page) {
      // After a reload the password is asked for in a dialog, and looking only there avoids any
      // field of the page below.
      await page.getByRole("dialog").getByLabel("Password").fill(PASSWORD);
      await page.getByRole("button", { name: "Confirm" }).click();
    },
  },
  {
    name: "an extension",
    person: "dag",
    signerType: "nip-07",
    async logIn(page, { nsec, pubkey }) {
      // The cast tells the type checker which kind of code this is, so that data is known to be
      // the bytes of a key.
      const { data: key } = decode(nsec as `nsec1${string}`);
      // The key stays in the test's process. The page gets only a function that hands a draft over
      // and receives the signed note.
      await page.exposeFunction("signNote", (draft: EventTemplate) => finalizeEvent(draft, key));
      // The script is text and can't reach the test's variables, so the public key is written into
      // it.
      await page.addInitScript(`nostr = { getPublicKey: async () => "${pubkey}", signEvent: signNote }`);
      // An init script runs only in pages loaded after it was added, and then before the page's
      // own scripts. Without the reload the client would find no extension.
      await page.reload();
      await openLogin(page, "Login with Browser Extension");
    },
    comeBack: askNothing,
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
    comeBack: askNothing,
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
    // Here the client shows its address and the signer comes to it, the reverse of the other
    // remote roads. The account is chosen on the signer's page, so the person isn't needed.
    async logIn(page) {
      await openLogin(page, "Remote signer");
      const uri = await page.getByRole("link", { name: "Open with Nostr signer app" }).getAttribute("href");
      await showToSigner(page, uri ?? "");
    },
    comeBack: askNothing,
  },
  {
    name: "Google",
    person: "ivo",
    signerType: "bunker",
    async logIn(page, { email = "" }) {
      await openLogin(page, "Google");
      // The second window offers accounts as buttons, found by their mail address.
      await answerWindow(page, "Continue with Google", email);
    },
    comeBack: askNothing,
  },
];

test.each(ROADS)(
  "with $name: in, a note, and out",
  async ({ name, person: personName, signerType, logIn, comeBack }) => {
    const person = getPerson(personName);
    const page = await openClient({ path: "/kit" });
    await logIn(page, person);
    await expectAccount(page, signerType);
    // The text names the road and the stage, so the note after the reload can't be mistaken for
    // this one.
    await say(page, `${name}: in`);
    await expectNote(person.pubkey, `${name}: in`);
    if (comeBack) {
      await page.reload();
      await comeBack(page);
      await expectAccount(page, signerType);
      await say(page, `${name}: back`);
      await expectNote(person.pubkey, `${name}: back`);
    }
    await getSamples(page).getByRole("button", { name: "Logout" }).click();
    await expectAccount(page, "nobody");
    // Logging out must also clear what was stored, or the reload would bring the account back.
    await page.reload();
    await expectAccount(page, "nobody");
  },
);

test("Google without an account: the new key is shown for keeping, and signs from afar", async () => {
  const page = await openClient({ path: "/kit" });
  await openLogin(page, "Google");
  await answerWindow(page, "Continue with Google", "new@mail.example");
  const nsec = await page.getByLabel("Your Private Key").inputValue();
  await page.getByLabel("I have safely backed up my private key").click();
  await page.getByRole("button", { name: "Create account" }).click();
  await expectAccount(page, "bunker");
  await say(page, "new here");
  // The account is made during the test, so its public key is derived from the private key on
  // show. That proves the signer uses the very key that the user was told to keep.
  await expectNote(getPublicKey(decode(nsec as `nsec1${string}`).data), "new here");
});

test("a remote signer that is away, refuses, answers late and goes away again", async () => {
  const { bunkerUrl = "", pubkey } = getPerson("edda");
  const page = await openClient({ path: "/kit" });
  // A relay that nobody else needs meanwhile; the signer comes there for the sake of some client.
  const relay = new RelayControl((urls.relays.workshop ?? "").replace("workshop", "toolshed"));
  // The relay's address stands inside another address, so its colon and slashes have to be
  // encoded.
  const relayQuery = `relay=${encodeURIComponent(relay.url)}`;
  await showToSigner(page, `nostrconnect://${pubkey}?${relayQuery}&secret=any`);
  // The match ends before the next "&", which leaves the other parameters, the secret among them,
  // as they were.
  const address = bunkerUrl.replace(/relay=[^&]+/, relayQuery);

  await openLogin(page, "Remote signer");
  const field = page.getByLabel("bunker://...");
  const logIn = async (text: string) => {
    await field.fill(text);
    await field.press("Enter");
  };
  await relay.behave({ isSilent: true });
  await logIn(address);
  await page.getByText(/^Could not reach the remote signer/).waitFor();
  // The relay now answers, only 1.5 seconds late. The wrong secret comes first, so that the same
  // open form must recover from a silence and a refusal before it succeeds.
  await relay.behave({ isSilent: false, delayMs: 1500 });
  await logIn(`${address}-not`);
  await page.getByText("invalid secret").waitFor();
  await logIn(address);
  await expectAccount(page, "bunker");

  await relay.behave({ isSilent: true, delayMs: 0 });
  await say(page, "unheard");
  // The page of samples always shows one.
  await page.locator(".sidebar").getByText("Waiting for signer approval...").waitFor();
  await relay.behave({ isSilent: false });
  await say(page, "heard");
  await expectNote(pubkey, "heard");
});

test("a code is read with the camera, which is off afterwards", async () => {
  const page = await openClient({ path: "/kit" });
  await openLogin(page, "Remote signer");
  const code = page.getByRole("link", { name: "Open with Nostr signer app" });
  const picture = (await code.screenshot()).toString("base64");
  // The camera sees the code of the page itself.
  const camera = await page.evaluateHandle(async (data) => {
    const canvas = document.createElement("canvas");
    const image = new Image();
    image.src = `data:image/png;base64,${data}`;
    await image.decode();
    // The canvas is twice as large and the code is drawn from a quarter on: a picture of 200 by
    // 200 lands at 100, 100 on 400 by 400. Readers need such an empty margin around a code.
    [canvas.width, canvas.height] = [image.width * 2, image.height * 2];
    const draw = () => {
      const context = canvas.getContext("2d");
      if (!context) return;
      context.fillStyle = "white";
      context.fillRect(0, 0, canvas.width, canvas.height);
      context.drawImage(image, image.width / 2, image.height / 2);
    };
    // A captured canvas yields a frame when something is drawn, so a single drawing could be over
    // before the scanner looks.
    setInterval(draw, 50);
    const stream = canvas.captureStream();
    navigator.mediaDevices.enumerateDevices = async () => [
      { kind: "videoinput", deviceId: "1", groupId: "1", label: "Camera", toJSON: () => "" },
    ];
    // The client gets the same stream that the test holds, which lets the test see later whether
    // it was stopped.
    navigator.mediaDevices.getUserMedia = async () => stream;
    return stream;
  }, picture);
  await page.getByRole("button", { name: "Scan QR code" }).click();
  await expect.poll(() => page.getByLabel("bunker://...").inputValue()).toBe(await code.getAttribute("href"));
  // A stream is inactive once all its tracks have ended.
  await expect.poll(() => camera.evaluate((stream) => stream.active)).toBe(false);
});

test("a key in the address logs in and leaves no trace there", async () => {
  const { nsec } = getPerson("noor");
  const page = await openClient();
  await page.goto(`/kit#nostr-login=${nsec}`);
  await expectAccount(page, "nsec");
  expect(page.url()).toMatch(/\/kit$/);
  // The storages are spread into plain objects, so that one search through one text covers
  // history, both storages and the page.
  const traces = await page.evaluate(() =>
    JSON.stringify([history.state, { ...sessionStorage }, { ...localStorage }, document.body.innerHTML]),
  );
  expect(traces).not.toContain(nsec);
  // Moving through the history would show the key again if an entry still held it.
  await page.goBack();
  await page.goForward();
  expect(page.url()).toMatch(/\/kit$/);
});

test("a login without a network says so, and the page stays", async () => {
  const page = await openClient({ path: "/kit" });
  await getSamples(page).getByRole("button", { name: "Login" }).waitFor();
  // The page has to be complete by now, as only the login is meant to lack the network.
  await page.context().setOffline(true);
  await getSamples(page).getByRole("button", { name: "Login" }).click();
  // In the window, or in a notice where the window's own code hadn't come by then.
  await page.getByText("Try again later or check your connection").first().waitFor();
  await page.keyboard.press("Escape");
  await getSamples(page).getByRole("button", { name: "Login" }).waitFor();
});

test("who logs out in one tab is nobody in the other", async () => {
  const page = await openClient({ account: "quiet", path: "/kit" });
  const other = await page.context().newPage();
  await other.goto("/kit");
  await expectAccount(other, "nsec");
  await getSamples(page).getByRole("button", { name: "Logout" }).click();
  // The other tab isn't reloaded, so it must hear of the logout by itself.
  await expectAccount(other, "nobody");
});
