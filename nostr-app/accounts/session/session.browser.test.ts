import { bytesToHex } from "@noble/hashes/utils.js";
import { npubEncode, nsecEncode } from "nostr-tools/nip19";
import { generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { getTestRelay } from "../../../practice/nostr/testRelay.ts";
import { addCatalogue, setLanguage } from "../../i18n/catalogues.ts";
import { catalogueLoaders } from "../../i18n/uiLanguages.ts";
import { toast } from "../../providers/toast.ts";
import type { SignerType } from "../../services/settings/account.ts";
import { createLocalStorageService } from "../../services/settings/localStorageService.ts";
import { createTestDevice, type TestDevice } from "../../services/settings/testStorage.ts";
import { TimeLimitError } from "../../services/util/withTimeLimit.ts";
import { accountServices } from "../accountServices.ts";
import { eventually } from "../eventually.ts";
import { createTestBunker } from "../signers/testBunker.ts";
import { startTestAccounts } from "../testAccounts.ts";

function createKey() {
  const key = generateSecretKey();
  return { key, pubkey: getPublicKey(key), nsec: nsecEncode(key), hex: bytesToHex(key) };
}
const [ada, ben] = [createKey(), createKey()];
const toPointer = ({ pubkey }: { pubkey: string }, signerType: SignerType = "nsec") => ({
  pubkey,
  signerType,
});

const listErrors = () => vi.mocked(toast.error).mock.calls.map(([text]) => text);

beforeEach(() => {
  vi.spyOn(toast, "error").mockReturnValue(0);
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/** As after closing the page and opening it again. */
const reload = (device: TestDevice) => startTestAccounts({ device: createTestDevice(device) });

/** As on a busy device: its keys come when `bringKeys` is called. */
async function startLate(device: TestDevice) {
  const busy = createTestDevice(device);
  const answer = Promise.withResolvers<void>();
  const { load } = busy.secretKeeper;
  busy.secretKeeper.load = vi
    .fn(load)
    .mockRejectedValueOnce(new TimeLimitError())
    .mockImplementationOnce(() => answer.promise.then(load));
  vi.useFakeTimers();
  const storage = createLocalStorageService(busy);
  const hydrated = storage.hydrate();
  await vi.advanceTimersByTimeAsync(20_000);
  vi.useRealTimers();
  await hydrated;
  return { ...(await startTestAccounts({ storage })), bringKeys: answer.resolve, storage };
}

function installExtension(pubkey: string) {
  vi.stubGlobal("nostr", { getPublicKey: async () => pubkey, signEvent: async () => {} });
}

test("why an extension logs nobody in is said in German to who reads German", async () => {
  addCatalogue("de", (await catalogueLoaders.de?.()) ?? {});
  onTestFinished(() => setLanguage("en"));
  setLanguage("de");
  installExtension("");
  const { session } = await startTestAccounts();
  await expect(session.actions.nip07Login()).rejects.toThrow();
  expect(listErrors()).toEqual([
    "Anmeldung fehlgeschlagen: Du hast den Zugriff auf deinen öffentlichen Schlüssel nicht erlaubt",
  ]);
});

describe("a key on this device", () => {
  test("logs in, survives a reload, and never lies there in the clear", async () => {
    const { session, device } = await startTestAccounts();
    expect(session.get()).toMatchObject({ isInitialized: true, account: null, signer: null });
    expect(await session.actions.nsecLogin(ada.hex.toUpperCase())).toBe(ada.pubkey);
    expect(session.get()).toMatchObject({ account: toPointer(ada), accounts: [toPointer(ada)] });
    const plainTexts = [...device.entries.values()].join("\n");
    for (const secret of [ada.nsec, ada.hex]) expect(plainTexts).not.toContain(secret);

    const next = await reload(device);
    expect(next.session.get().account).toEqual(toPointer(ada));
    expect(next.session.actions.getActivePrivkey()).toEqual(ada.key);
    // As many printed codes hold it.
    expect(await next.session.actions.nsecLogin(ada.nsec.toUpperCase())).toBe(ada.pubkey);
  });

  test("that the browser gives out late logs in when it comes, unless somebody was chosen meanwhile", async () => {
    const { session, device } = await startTestAccounts();
    await session.actions.nsecLogin(ada.nsec);
    const next = await startLate(device);
    expect(next.session.get().account).toBeNull();
    next.bringKeys();
    await eventually(() => expect(next.session.get().account).toEqual(toPointer(ada)));
    expect(next.session.actions.getActivePrivkey()).toEqual(ada.key);

    const other = await startLate(device);
    await other.session.actions.npubLogin(npubEncode(ben.pubkey));
    other.bringKeys();
    await eventually(() => expect(other.storage.getAccountNsec(ada.pubkey)).toBe(ada.nsec));
    await other.storage.secretsSaved();
    expect(other.session.get().account?.pubkey).toBe(ben.pubkey);
  });

  test.each(["", ada.hex.slice(1), ada.nsec.slice(0, -1), npubEncode(ada.pubkey)])(
    "%j is no key, and the message doesn't repeat it",
    async (text) => {
      const { session } = await startTestAccounts();
      await expect(session.actions.nsecLogin(text)).rejects.toThrow(/^invalid nsec or hex$/);
    },
  );

  test("with a password only the encrypted key is kept, and asked for at the next start", async () => {
    const { session, device } = await startTestAccounts();
    await session.actions.nsecLogin(ada.nsec, "open sesame");
    const account = toPointer(ada, "ncryptsec");
    expect(session.get().account).toEqual(account);

    const next = await startTestAccounts({ device: createTestDevice(device), isWaiting: false });
    const { switchAccount } = next.session.actions;
    await eventually(() => expect(next.session.passwordPrompts.getRequest()).toBeDefined());
    next.session.passwordPrompts.getRequest()?.cancel();
    await eventually(() => expect(next.session.get().isInitialized).toBe(true));
    expect([next.session.get().account, listErrors()]).toEqual([null, []]);

    const switching = [switchAccount(account), switchAccount(account)];
    next.session.passwordPrompts.getRequest()?.confirm("open says me");
    expect(await switching[0]).toBeNull();
    expect(listErrors()).toEqual(["Login failed: Incorrect password"]);
    // The second one has waited for its turn.
    next.session.passwordPrompts.getRequest()?.confirm("open sesame");
    expect(await switching[1]).toBe(ada.pubkey);
    expect(next.session.passwordPrompts.getRequest()).toBeUndefined();
    expect(next.session.actions.getActivePrivkey()).toEqual(ada.key);
  });

  test("with a password that comes late asks nothing of somebody who has chosen another account", async () => {
    const { session, device } = await startTestAccounts();
    await session.actions.nsecLogin(ada.nsec, "open sesame");
    const next = await startLate(device);
    await next.session.actions.npubLogin(npubEncode(ben.pubkey));
    next.bringKeys();
    const pointer = toPointer(ada, "ncryptsec");
    await eventually(() => expect(next.storage.findAccount(pointer)?.ncryptsec).toBeDefined());
    await next.storage.secretsSaved();
    expect(next.session.passwordPrompts.getRequest()).toBeUndefined();
  });

  test("that can't be saved still logs in, and its owner is told", async () => {
    const device = createTestDevice();
    device.secretKeeper.save = () => Promise.reject(new Error("The disk is full"));
    const { session } = await startTestAccounts({ device });
    expect(await session.actions.nsecLogin(ada.nsec)).toBe(ada.pubkey);
    expect(session.get().account).toEqual(toPointer(ada));
    expect(listErrors()).toEqual([expect.stringContaining("It will be lost when you close this page")]);
  });

  test("of an earlier version is there at every moment of its renewal", async () => {
    const account = { pubkey: ada.pubkey, signerType: "browser-nsec", nsec: ada.nsec };
    const entries = new Map([["accounts", JSON.stringify([account])]]);
    const moments: TestDevice[] = [];
    const device = createTestDevice({ entries }, (now) => moments.push(createTestDevice(now)));
    const { session, storage } = await startTestAccounts({ device });
    expect(session.get()).toMatchObject({ account: toPointer(ada), accounts: [toPointer(ada)] });
    await storage.secretsSaved();
    expect(moments.length).toBeGreaterThan(3);
    for (const moment of moments) {
      const next = await startTestAccounts({ device: moment });
      expect(next.session.actions.getActivePrivkey()).toEqual(ada.key);
    }
  });
});

describe("who is logged in", () => {
  test("is the one chosen last, not the one whose login ended last", async () => {
    const { session, client, storage } = await startTestAccounts();
    const { nip07Login, nsecLogin, switchAccount, followAccount } = session.actions;
    const slowLogin = nip07Login();
    await nsecLogin(ben.nsec);
    const isStillBen = followAccount();
    installExtension(ada.pubkey);
    expect(await slowLogin).toBe(ada.pubkey);
    const extensionAccount = toPointer(ada, "nip-07");
    expect(session.get()).toMatchObject({
      account: toPointer(ben),
      accounts: [toPointer(ben), extensionAccount],
    });

    vi.stubGlobal("nostr", undefined);
    const slowSwitch = switchAccount(extensionAccount);
    await switchAccount(null);
    installExtension(ada.pubkey);
    expect(await slowSwitch).toBeNull();
    expect(session.get()).toMatchObject({ account: null, signer: null });
    expect(client).toMatchObject({ pubkey: undefined, signer: undefined });
    // The next start restores the account all the same.
    expect(storage.getCurrentAccount()).toMatchObject(toPointer(ben));
    await switchAccount(toPointer(ben));
    expect([client.pubkey, isStillBen()]).toEqual([ben.pubkey, false]);
  });

  test("alone is known to a relay that was pressed for, also when the press came before the login", async () => {
    const { session, client } = await startTestAccounts();
    const { url } = getTestRelay("accounts-pressed");
    client.setCurrentRelays([url]);
    client.allowLogins([url]);
    await session.actions.nsecLogin(ada.nsec);
    expect(client.isChosenRelay(url)).toBe(true);
    await session.actions.nsecLogin(ben.nsec);
    expect(client.isChosenRelay(url)).toBe(false);
  });

  test("is nobody after the current account was removed, and its key is gone", async () => {
    const { session, device, storage } = await startTestAccounts();
    await session.actions.nsecLogin(ada.nsec);
    await session.actions.nsecLogin(ben.nsec);
    await session.actions.removeAccount(toPointer(ben));
    expect(session.get()).toMatchObject({ account: null, accounts: [toPointer(ada)] });
    await storage.secretsSaved();
    expect(JSON.stringify(device.secrets)).not.toContain(ben.nsec);
    expect((await reload(device)).session.get().account).toEqual(toPointer(ada));
  });

  test("pays with the wallet of this device until the last account has left", async () => {
    const disconnectWallet = vi.spyOn(accountServices, "disconnectWallet").mockResolvedValue();
    const { session } = await startTestAccounts();
    await session.actions.nsecLogin(ada.nsec);
    await session.actions.nsecLogin(ben.nsec);
    await session.actions.removeAccount(toPointer(ben));
    expect(disconnectWallet).not.toHaveBeenCalled();
    await session.actions.removeAccount(toPointer(ada));
    expect(disconnectWallet).toHaveBeenCalledOnce();
  });

  test("is told when an extension is missing", async () => {
    const { session } = await startTestAccounts();
    installExtension("");
    await expect(session.actions.nip07Login()).rejects.toThrow("You did not allow");
    expect(listErrors()).toEqual(["Login failed: You did not allow to access your pubkey"]);
  });
});

test("another account's signer works in the background, if it is that account's", async () => {
  const { session } = await startTestAccounts();
  await session.actions.nsecLogin(ada.nsec);
  await session.actions.nsecLogin(ben.nsec);
  const { getSignerForAccount } = session.actions;
  expect(await getSignerForAccount(toPointer(ben))).toBe(session.get().signer);
  const signer = await getSignerForAccount(toPointer(ada));
  expect(await signer?.getPublicKey()).toBe(ada.pubkey);
  installExtension(ben.pubkey);
  expect(await getSignerForAccount(toPointer(ada, "nip-07"))).toBeNull();
  expect(
    await getSignerForAccount({ ...toPointer(ada, "nsec"), pubkey: "f".repeat(64), nsec: ada.nsec }),
  ).toBeNull();
  expect(session.get().account).toEqual(toPointer(ben));
});

test("a remote signer's own key is never taken for the user's", async () => {
  const relay = getTestRelay("session-remote");
  const bunker = await createTestBunker(relay.url, ada.key);
  onTestFinished(bunker.close);
  const { session, device } = await startTestAccounts();
  expect(await session.actions.bunkerLogin(bunker.url)).toBe(ada.pubkey);
  expect([...device.entries.values()].join()).not.toContain("secret=");

  const next = await reload(device);
  const account = toPointer(ada, "bunker");
  expect(next.session.get().account).toEqual(account);
  expect(await next.session.get().signer?.getPublicKey()).toBe(ada.pubkey);
  await next.session.actions.switchAccount(null);
  const signer = await next.session.actions.getSignerForAccount(account);
  expect(await signer?.signEvent({ kind: 1, content: "", tags: [], created_at: 1 })).toMatchObject({
    pubkey: ada.pubkey,
  });
  await next.session.actions.removeAccount(account);
  await session.actions.removeAccount(account);
  await eventually(async () => expect(await relay.connections()).toBe(1));
});

test("a signer only claims to be somebody's", async () => {
  const bunker = await createTestBunker(getTestRelay("session-claims").url, ben.key);
  onTestFinished(bunker.close);
  const { session } = await startTestAccounts();
  const { carryOut } = bunker;
  bunker.handle = async (request) => (request.method === "get_public_key" ? ada.pubkey : carryOut(request));
  await expect(session.actions.bunkerLogin(bunker.url)).rejects.toThrow("Invalid bunker");
  expect(session.get().accounts).toEqual([]);
});

test("a signer that signs only what its owner has chosen proves by reading whose it is", async () => {
  const bunker = await createTestBunker(getTestRelay("session-choosy").url, ada.key);
  onTestFinished(bunker.close);
  const { session } = await startTestAccounts();
  const { carryOut } = bunker;
  bunker.handle = async (request) => {
    if (request.method === "sign_event" && JSON.parse(request.params[0] ?? "").kind !== 1)
      throw new Error("Kind not allowed");
    return carryOut(request);
  };
  expect(await session.actions.bunkerLogin(bunker.url)).toBe(ada.pubkey);
});

test("a new account is in use at once, however long the signer takes that has its key from here", async () => {
  const bunker = await createTestBunker(getTestRelay("session-new").url, ada.key);
  onTestFinished(bunker.close);
  const { session } = await startTestAccounts();
  const { carryOut } = bunker;
  bunker.handle = async (request) =>
    request.method === "sign_event" ? new Promise<never>(() => {}) : carryOut(request);
  const newKey = { secretKey: ada.key, madeAtMs: 1 };
  await session.actions.bunkerLogin(bunker.url, "https://central.example", newKey);
  expect(session.get().account).toEqual(toPointer(ada, "bunker"));
});

test("a remote signer whose answer got lost lets the same client in again, though its secret is used", async () => {
  const bunker = await createTestBunker(getTestRelay("session-once").url, ada.key);
  onTestFinished(bunker.close);
  let knownClient: string | undefined;
  let isFirst = true;
  bunker.handle = async (request) => {
    knownClient ??= request.clientPubkey;
    if (request.clientPubkey !== knownClient) throw new Error("The secret is used");
    if (isFirst) throw new Error("The line is slow");
    return bunker.carryOut(request);
  };
  const { session } = await startTestAccounts();
  await expect(session.actions.bunkerLogin(bunker.url)).rejects.toThrow("The line is slow");
  isFirst = false;
  expect(await session.actions.bunkerLogin(bunker.url)).toBe(ada.pubkey);
});

test.each([
  { manner: "answers", reuse: () => new Promise<never>(() => {}) },
  { manner: "takes", reuse: () => Promise.reject(new Error("Token already redeemed")) },
])(
  "a remote signer whose user agreed too late lets the client in at the next try, though it $manner each secret once",
  async ({ manner, reuse }) => {
    const bunker = await createTestBunker(getTestRelay(`session-late-${manner}`).url, ada.key);
    onTestFinished(bunker.close);
    let isSecretUsed = false;
    bunker.handle = async (request) => {
      if (request.method !== "connect") return bunker.carryOut(request);
      if (isSecretUsed) return reuse();
      isSecretUsed = true;
      throw new Error("The line is slow");
    };
    const { session } = await startTestAccounts();
    await expect(session.actions.bunkerLogin(bunker.url)).rejects.toThrow("The line is slow");
    expect(await session.actions.bunkerLogin(bunker.url)).toBe(ada.pubkey);
  },
);

test("signed out in another tab, this one ends its login, too", async () => {
  localStorage.clear();
  const frame = document.createElement("iframe");
  document.body.append(frame);
  onTestFinished(() => frame.remove());
  const { session, client } = await startTestAccounts({ storage: createLocalStorageService() });
  await session.actions.nsecLogin(ada.nsec);
  await session.actions.nsecLogin(ben.nsec);
  const otherTab = frame.contentWindow?.localStorage;
  otherTab?.setItem("accounts", JSON.stringify([toPointer(ben)]));
  await eventually(() => expect(session.get().accounts).toEqual([toPointer(ben)]));
  expect(session.get().account).toEqual(toPointer(ben));
  otherTab?.setItem("accounts", "[]");
  await eventually(() => expect(session.get()).toMatchObject({ account: null, signer: null }));
  expect(client.signer).toBeUndefined();
});
