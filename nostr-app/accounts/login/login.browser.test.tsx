/*
 * Drives the login dialog in a browser with the providers running against test relays. Most of the
 * work follows one path: openLogin starts the providers and opens the dialog, the test clicks and
 * types by visible names, and the outcome is read from the page and from get().nostr. Where order
 * matters, a test holds back one side, such as a signer's answer or the queue for secrets, and
 * lets it go later. Spies and stubbed globals are undone after each test.
 */
import { decode, npubEncode, nsecEncode } from "nostr-tools/nip19";
import { encrypt } from "nostr-tools/nip49";
import { generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { RelayControl } from "../../../practice/nostr/control.ts";
import { getTestRelay } from "../../../practice/nostr/testRelay.ts";
import { addCatalogue, setLanguage } from "../../i18n/catalogues.ts";
import { catalogueLoaders } from "../../i18n/uiLanguages.ts";
import { toast } from "../../providers/toast.ts";
import { tabStore } from "../../services/settings/tabStore.ts";
import { localStorageService } from "../../services/singletons.ts";
import { runInTurn } from "../../services/util/runInTurn.ts";
import { eventually } from "../eventually.ts";
import { forgetNewKey } from "../forms/useNewKey.ts";
import { createTestBunker } from "../signers/testBunker.ts";
import { startProviders } from "../testProviderChain.tsx";
import "../../ui/tokens.css";

// Vitest hoists this above the imports, so it holds for the whole module. It changes one setting
// and keeps the rest; the tests with a connection code open the login with the same relay name,
// "login-remote", so that client and signer meet there.
vi.mock(import("../../services/config.ts"), async (importOriginal) => {
  const { config } = await importOriginal();
  return { config: { ...config, nostrConnectRelayUrls: [getTestRelay("login-remote").url] } };
});

beforeEach(() => {
  // Besides keeping toasts off the page, the spy lets tests count the failures that were reported
  // this way.
  vi.spyOn(toast, "error").mockReturnValue(0);
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
  // Restoring mocks doesn't undo stubbed globals. Without this, the browser extension of one test
  // would still be there in the next.
  vi.unstubAllGlobals();
});

/**
 * The exact match matters for names such as "Login", which is also a part of "Login with Browser
 * Extension". Fields are found by a part of their name.
 */
const getButton = (name: string) => page.getByRole("button", { name, exact: true });
const getField = (name: string) => page.getByRole("textbox", { name });
/**
 * Gives "" while no read-only field is on the page, so a test that only compares two keys for
 * being different could pass without any key.
 */
const getNsec = () => document.querySelector<HTMLInputElement>("input[readonly]")?.value ?? "";

/** Opens the login dialog for a visitor. */
async function openLogin(relayName = "login") {
  const relay = getTestRelay(relayName);
  const providers = await startProviders([relay]);
  await providers.act(() => providers.get().nostr.startLogin());
  await expect.element(page.getByText("Add an Account")).toBeVisible();
  // A function, so that the page is asked when a test calls it. It accepts no dialog at all, so a
  // password prompt left open fails it too.
  const expectClosed = () => expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  return { ...providers, relay, expectClosed };
}

test("an extension comes first, and its failure keeps the dialog", async () => {
  const { get, act, expectClosed } = await openLogin();
  await expect.element(page.getByText("or", { exact: true })).not.toBeInTheDocument();
  await expect.element(page.getByText(/^Logged in Accounts/)).not.toBeInTheDocument();
  const pubkey = getPublicKey(generateSecretKey());
  // The empty public key makes the first login fail, which has to give one toast and leave the
  // button in place. The mock is given a proper key before the second click.
  const getPublicKeyOfUser = vi.fn(async () => "");
  vi.stubGlobal("nostr", { getPublicKey: getPublicKeyOfUser, signEvent: async () => {} });
  // The extension turned up after the dialog was opened. Going to another page and back shows the
  // first page anew, now with the extension there.
  await getButton("Private Key").click();
  await getButton("Back").click();
  await getButton("Login with Browser Extension").click();
  await eventually(() => expect(toast.error).toHaveBeenCalledOnce());
  getPublicKeyOfUser.mockResolvedValue(pubkey);
  await getButton("Login with Browser Extension").click();
  await expectClosed();
  expect(get().nostr.account).toEqual({ pubkey, signerType: "nip-07" });
  await act(() => get().nostr.startLogin());
  await expect.element(page.getByText("Logged in Accounts 1")).toBeVisible();
});

test("a new account: the key is kept first, then a password protects it", async () => {
  const { get, expectClosed } = await openLogin("login-signup");
  // Copying fails at first, and the button has to keep its label; it may say "Copied" only after
  // the clipboard has taken the key.
  const copied = vi.spyOn(navigator.clipboard, "writeText").mockRejectedValue(new Error("not allowed"));
  await getButton("Create New Account").click();
  const firstNsec = getNsec();
  // This tick is for the first key. Generating another has to take it back, which the disabled
  // Continue button shows further down.
  await page.getByRole("checkbox").click();
  await getButton("Generate new key").click();
  await eventually(() => expect(getNsec()).not.toBe(firstNsec));
  const nsec = getNsec();
  // Whoever comes back after an accident finds the key that was kept.
  await getButton("Back").click();
  await getButton("Create New Account").click();
  expect(getNsec()).toBe(nsec);
  await getButton("Copy to Clipboard").click();
  expect(copied).toHaveBeenCalledWith(nsec);
  await expect.element(getButton("Copy to Clipboard")).toBeVisible();
  copied.mockResolvedValue();
  await getButton("Copy to Clipboard").click();
  await expect.element(getButton("Copied to Clipboard")).toBeVisible();

  // The key that was kept is another one.
  await expect.element(getButton("Continue")).toBeDisabled();
  await page.getByRole("checkbox").click();
  await getButton("Continue").click();
  await getField("Password (Optional)").fill("open sesame");
  await expect.element(getButton("Complete Signup")).toBeDisabled();
  await getField("Confirm Password").fill("open");
  await expect.element(page.getByText("Passwords do not match")).toBeVisible();
  await getField("Confirm Password").fill("open sesame");
  await getButton("Complete Signup").click();
  await expectClosed();
  // decode returns one of several types. If it isn't an nsec, the comparison below gets false
  // instead of the account and fails.
  const { data, type } = decode(nsec);
  expect(type === "nsec" && get().nostr.account).toEqual({
    pubkey: type === "nsec" && getPublicKey(data),
    signerType: "ncryptsec",
  });
  // The follow list may arrive later than the login ends, so the test keeps asking for it.
  await eventually(() => expect(get().nostr.followListEvent).not.toBeNull());
});

test("a new key can be taken along once a reload would find it", async () => {
  await openLogin("login-slow-device");
  // The executor of a promise runs at once, so release is the real resolve before anything calls
  // it; the empty function only gives the variable a first value.
  let release = () => {};
  const isReleased = new Promise<void>((resolve) => {
    release = resolve;
  });
  // Occupies the queue for secrets until release is called, so the new key can't be stored yet and
  // its buttons stay disabled. Awaiting this here would hang the test, as the release comes
  // further down.
  void runInTurn("secrets", () => isReleased);
  await getButton("Create New Account").click();
  await getButton("Generate new key").click();
  await expect.element(getButton("Copy to Clipboard")).toBeDisabled();
  await expect.element(getButton("Download Backup File")).toBeDisabled();
  release();
  await expect.element(getButton("Copy to Clipboard")).toBeEnabled();
});

test("whoever logs in with the backup of a new key gets another one for the next account", async () => {
  const { get } = await openLogin("login-backup");
  await getButton("Create New Account").click();
  const nsec = getNsec();
  await getButton("Back").click();
  // Logs in at the provider and not through a form, so nothing reports success to the dialog and
  // it stays open for the next click.
  await get().nostr.nsecLogin(nsec);
  await getButton("Create New Account").click();
  // Needed beside the next check, which "" from a missing field would pass as well.
  expect(getNsec()).toMatch(/^nsec1/);
  expect(getNsec()).not.toBe(nsec);
});

test("who finds another key than the one that was shown before learns of it, until they make one on purpose", async () => {
  const notice = page.getByText("This is a different key than before");
  await openLogin("login-lost-key");
  await getButton("Create New Account").click();
  await expect.element(notice).not.toBeInTheDocument();
  await getButton("Back").click();
  // As after a reload on a device that has lost its secrets; only the tab knows that there was a key.
  const tab = tabStore.read("new account") ?? "";
  // The tab's entry is read before this call and written back after it, so that it is there
  // whatever the call clears. The other order would leave the entry to chance.
  forgetNewKey();
  tabStore.write("new account", tab);
  await getButton("Create New Account").click();
  await expect.element(notice).toBeVisible();
  await getButton("Generate new key").click();
  await expect.element(notice).not.toBeInTheDocument();
});

test("an encrypted key asks for its password above the dialog", async () => {
  const { get, expectClosed } = await openLogin("login-password");
  const key = generateSecretKey();
  await getButton("Private Key").click();
  await getField("nsec or hex").fill("nsec1mistyped");
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByText("invalid nsec or hex")).toBeVisible();
  await page.getByRole("tab", { name: "ncryptsec" }).click();
  // The 4 is the cost of scrypt as a power of two: 2^4 = 16 rounds where the library's default is
  // 2^16 = 65536, which keeps the test quick.
  await getField("ncryptsec").fill(encrypt(key, "open sesame", 4));
  // The disabled Confirm button shows that the prompt starts empty, also at the second call, when
  // a wrong password has been typed before.
  const logIn = async (password: string) => {
    await getButton("Login").click();
    await expect.element(getButton("Confirm")).toBeDisabled();
    await getField("Password").fill(password);
    await userEvent.keyboard("{Enter}");
  };
  await logIn("open says me");
  await expect.element(page.getByText("Incorrect password")).toBeVisible();
  await getButton("Login").click();
  // Escape has to reach only the upper dialog: the prompt goes, and the form with the encrypted
  // key is still there below it.
  await userEvent.keyboard("{Escape}");
  await expect.element(getButton("Confirm")).not.toBeInTheDocument();
  await expect.element(getField("ncryptsec")).toBeVisible();
  await logIn("open sesame");
  await expectClosed();
  expect(get().nostr.pubkey).toBe(getPublicKey(key));
});

test("what is wrong with a key, an address or the camera is said in German to who reads German", async () => {
  addCatalogue("de", (await catalogueLoaders.de?.()) ?? {});
  // Runs even if the test fails; otherwise later tests would look for English labels on a German
  // page.
  onTestFinished(() => setLanguage("en"));
  const { act } = await openLogin("login-german");
  // Switched only now because openLogin waits for the English title of the dialog.
  await act(() => setLanguage("de"));
  await getButton("Privater Schlüssel").click();
  await getField("nsec or hex").fill("nsec1mistyped");
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByText("Ungültiger privater Schlüssel")).toBeVisible();
  await getButton("Zurück").click();
  await getButton("Remote-Signer").click();
  await page.getByPlaceholder("bunker://...").fill("bunker://nobody");
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByText("Ungültige Bunker-Adresse")).toBeVisible();
  await getButton("QR-Code scannen").click();
  // Expects a browser that reports no camera; with one, the scanner would get past this message.
  await expect.element(page.getByText(/Kamera konnte nicht .*: Keine Kamera gefunden/)).toBeVisible();
});

/** Opens the form for remote signers, and gives one that can answer its code. */
async function offerCode(relay: RelayControl) {
  // The bunker uses the relay that the test has opened, and is closed when the test ends, whatever
  // its outcome.
  const bunker = await createTestBunker(relay.url);
  onTestFinished(bunker.close);
  await getButton("Remote signer").click();
  const { href } = document.querySelector<HTMLAnchorElement>('a[href^="nostrconnect:"]') ?? { href: "" };
  // The fallbacks let a missing link run on as an empty key and no query, so the failure shows at
  // the check of the secret and not as a TypeError here.
  const [, clientPubkey = "", query] = /^nostrconnect:\/\/([0-9a-f]{64})\?(.*)$/.exec(href) ?? [];
  const secret = new URLSearchParams(query).get("secret");
  // The secret is 16 random bytes, written as 32 hex digits.
  expect(secret).toMatch(/^[0-9a-f]{32}$/);
  // The relay keeps no answer for who doesn't listen yet.
  await expect.poll(async () => JSON.stringify(await relay.seen())).toContain(`"#p":["${clientPubkey}"]`);
  // Returning the secret from the code is how the signer proves that it has seen it. The test
  // decides when, so it can close the dialog or change the page first.
  return { bunker, agree: () => bunker.send(clientPubkey, { id: "1", result: secret }) };
}

test("a remote signer that connects after the dialog was closed changes nothing for who is logged in", async () => {
  const { get, relay, logIn, expectClosed } = await openLogin("login-remote");
  // Somebody is logged in before the signer answers, so the test can tell an account that is
  // merely added from one that is switched to. In the next test nobody is, and the late account
  // does become the current one.
  const pubkey = await logIn(generateSecretKey());
  const { bunker, agree } = await offerCode(relay);
  await userEvent.keyboard("{Escape}");
  await expectClosed();
  await agree();
  await eventually(() => expect(get().nostr.accounts).toHaveLength(2));
  expect(get().nostr.accounts[1]?.pubkey).toBe(bunker.accountPubkey);
  expect(get().nostr.pubkey).toBe(pubkey);
});

test("a remote signer that connects late doesn't close what the user does by then", async () => {
  const { get, relay } = await openLogin("login-remote");
  const { bunker, agree } = await offerCode(relay);

  // The blanks around the address have to be ignored by the form.
  await getField("bunker://...").fill(`  ${bunker.url} `);
  // Makes the login by typed address fail. The usual handler has to be back before agree is
  // called, or the login by code would be refused as well.
  bunker.handle = () => Promise.reject(new Error("not today"));
  await getButton("Login").click();
  await expect.element(page.getByText("not today")).toBeVisible();
  bunker.handle = bunker.carryOut;
  await getButton("Back").click();
  await getButton("Private Key").click();
  await agree();
  await eventually(() => expect(get().nostr.pubkey).toBe(bunker.accountPubkey));
  await expect.element(getField("nsec or hex")).toBeVisible();
});

test("whoever has shown the code to their signer reads that it now waits for them", async () => {
  const { relay, expectClosed } = await openLogin("login-remote");
  const { bunker, agree } = await offerCode(relay);
  const approved = Promise.withResolvers<void>();
  // Only the signature is held back; other requests are answered at once. So the login gets as far
  // as needing approval and the dialog has time to say so.
  bunker.handle = async (request) => {
    if (request.method === "sign_event") await approved.promise;
    return bunker.carryOut(request);
  };
  await agree();
  const dialog = page.getByRole("dialog");
  await expect.element(dialog.getByText("Waiting for signer approval...")).toBeVisible();
  approved.resolve();
  await expectClosed();
});

test("accounts are switched to and, after a question, removed", async () => {
  const { get, act, logIn, expectClosed } = await openLogin("login-accounts");
  const keys = [generateSecretKey(), generateSecretKey()];
  const [ada = "", ben = ""] = keys.map(getPublicKey);
  // One after the other, so the last one, ben, ends up as the current account.
  for (const key of keys) await logIn(key);
  // Rows are found by the first 8 characters of the npub: the fixed "npub1" and three of the key
  // itself.
  const getRow = (pubkey: string) =>
    page.getByRole("listitem").filter({ hasText: npubEncode(pubkey).slice(0, 8) });
  await expect.element(getRow(ben).getByLabelText("Current")).toBeVisible();

  // Stops at the question, so the same steps can be followed once by Cancel, which must leave both
  // accounts, and once by Logout.
  const removeBen = async () => {
    await getRow(ben).getByRole("button", { name: "Account actions" }).click();
    await page.getByRole("menuitem", { name: "Remove account" }).click();
    await expect.element(page.getByText("Are you sure you want to logout?")).toBeVisible();
    // It is the only place where the key is known to be.
    await expect.element(page.getByText("Your private key IS your account.")).toBeVisible();
  };
  await removeBen();
  await getButton("Cancel").click();
  expect(get().nostr.accounts).toHaveLength(2);
  await removeBen();
  await getButton("Logout").click();
  // The removed account was the current one. Nobody takes its place, although ada is still in the
  // list.
  await eventually(() => expect(get().nostr.account).toBeNull());
  expect(localStorageService.getAccountNsec(ben)).toBeUndefined();

  // For one call the storage gives ada's account without her key, so the first switch fails with a
  // toast and the dialog stays. The next call reads the real entry again, and the second click
  // succeeds.
  vi.spyOn(localStorageService, "findAccount").mockReturnValueOnce({ pubkey: ada, signerType: "nsec" });
  await getRow(ada).getByRole("button").first().click();
  await eventually(() => expect(toast.error).toHaveBeenCalledOnce());
  await expect.element(page.getByText("Add an Account")).toBeVisible();
  await getRow(ada).getByRole("button").first().click();
  await expectClosed();
  expect(get().nostr.nsec).toBe(nsecEncode(keys[0] ?? new Uint8Array()));
  // An empty act lets React carry out the updates still queued before the test ends.
  await act(() => {});
});
