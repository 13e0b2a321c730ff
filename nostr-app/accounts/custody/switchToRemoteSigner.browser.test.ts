import { nsecEncode } from "nostr-tools/nip19";
import { generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { getTestRelay } from "../../../practice/nostr/testRelay.ts";
import { createTestDevice } from "../../services/settings/testStorage.ts";
import { eventually } from "../eventually.ts";
import { createTestBunker } from "../signers/testBunker.ts";
import { startTestAccounts } from "../testAccounts.ts";
import { switchToRemoteSigner } from "./switchToRemoteSigner.ts";

const key = generateSecretKey();
const pubkey = getPublicKey(key);
const local = { pubkey, signerType: "nsec" as const };
const remote = { pubkey, signerType: "bunker" as const };

beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => void vi.restoreAllMocks());

async function start(relayName: string, accountKey = key) {
  const bunker = await createTestBunker(getTestRelay(relayName).url, accountKey);
  onTestFinished(bunker.close);
  const accounts = await startTestAccounts();
  await accounts.actions.nsecLogin(nsecEncode(key));
  const login = { bunkerUrl: bunker.url, central: "https://central.example" };
  const switchSigner = () =>
    switchToRemoteSigner(local, login, {
      ...accounts.actions,
      accounts: accounts.session.get().accounts,
      secretsSaved: accounts.storage.secretsSaved,
    });
  return { ...accounts, bunker, switchSigner };
}

test("the key goes once the remote signer has signed for the account", async () => {
  const { switchSigner, session, storage, device, bunker } = await start("switch-good");
  await switchSigner();
  expect(session.get()).toMatchObject({ account: remote, accounts: [remote] });
  expect(storage.findAccount(remote)?.zirarazuruvCentral).toBe("https://central.example");
  await storage.secretsSaved();
  expect(JSON.stringify(device.secrets)).not.toContain(nsecEncode(key));
  expect(bunker.requests).toEqual(["connect", "get_public_key", "sign_event"]);
  const draft = { kind: 1, content: "from afar", tags: [], created_at: 1 };
  expect(await session.get().signer?.signEvent(draft)).toMatchObject({ pubkey, content: "from afar" });
});

test.each([
  { name: "refuses", accountKey: key, error: "not today" },
  {
    name: "signs for somebody else",
    accountKey: generateSecretKey(),
    error: "does not sign for this account",
  },
])("with a signer that $name all is as before", async ({ name, accountKey, error }) => {
  const { switchSigner, session, device, bunker, storage } = await start(
    `switch-${name.replaceAll(" ", "-")}`,
    accountKey,
  );
  const { carryOut } = bunker;
  bunker.handle = async (request) => {
    if (name === "refuses" && request.method === "sign_event") throw new Error("not today");
    return carryOut(request);
  };
  await expect(switchSigner()).rejects.toThrow(error);
  expect(session.get()).toMatchObject({ account: local, accounts: [local] });
  expect(session.actions.getActivePrivkey()).toEqual(key);
  await storage.secretsSaved();
  const next = await startTestAccounts({ device: createTestDevice(device) });
  expect(next.session.actions.getActivePrivkey()).toEqual(key);
});

test("a signer of another account on this device leaves that account as it is", async () => {
  const otherKey = generateSecretKey();
  const { switchSigner, session, bunker } = await start("switch-other-account", otherKey);
  await session.actions.bunkerLogin(bunker.url);
  await session.actions.switchAccount(local);
  await expect(switchSigner()).rejects.toThrow("does not sign for this account");
  expect(session.get().account).toEqual(local);
  expect(session.get().accounts).toContainEqual({ pubkey: getPublicKey(otherKey), signerType: "bunker" });
});

test("the key stays while the device can't keep what the remote signer asks for", async () => {
  const { switchSigner, session, device } = await start("switch-unsaved");
  await eventually(() => expect(JSON.stringify(device.secrets)).toContain(nsecEncode(key)));
  device.secretKeeper.save = () => Promise.reject(new Error("The disk is full"));
  await expect(switchSigner()).rejects.toThrow("could not be saved");
  expect(session.get()).toMatchObject({ account: local, accounts: [local] });
  const next = await startTestAccounts({ device: createTestDevice(device) });
  expect(next.session.actions.getActivePrivkey()).toEqual(key);
});

test("a signer that can't be reached costs an encrypted key no second password", async () => {
  const { session, actions, storage } = await startTestAccounts();
  await actions.nsecLogin(nsecEncode(key), "open sesame");
  const { account, accounts } = session.get();
  if (!account) throw new Error("Nobody is logged in");
  const login = { bunkerUrl: `bunker://${pubkey}`, central: "https://central.example" };
  const all = { ...actions, accounts, secretsSaved: storage.secretsSaved };
  await expect(switchToRemoteSigner(account, login, all)).rejects.toThrow("no relays");
  expect(session.passwordPrompts.getRequest()).toBeUndefined();
  expect(session.get()).toMatchObject({ account, accounts });
});
