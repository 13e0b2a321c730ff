import { nsecEncode } from "nostr-tools/nip19";
import { generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { getTestRelay } from "../../../practice/nostr/testRelay.ts";
import { createTestDevice } from "../../services/settings/testStorage.ts";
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
    switchToRemoteSigner(local, login, { ...accounts.actions, accounts: accounts.session.get().accounts });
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
    if (request.method === "sign_event") throw new Error("not today");
    return carryOut(request);
  };
  await expect(switchSigner()).rejects.toThrow(error);
  expect(session.get()).toMatchObject({ account: local, accounts: [local] });
  expect(session.actions.getActivePrivkey()).toEqual(key);
  await storage.secretsSaved();
  const next = await startTestAccounts({ device: createTestDevice(device) });
  expect(next.session.actions.getActivePrivkey()).toEqual(key);
});
