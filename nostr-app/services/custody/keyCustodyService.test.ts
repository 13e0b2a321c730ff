import { decode } from "nostr-tools/nip19";
import { generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { PracticeControl } from "../../../practice/control.ts";
import { Addresses } from "../../../practice/nostr/addresses.ts";
import { startRelays } from "../../../practice/nostr/relays/relayServer.ts";
import { EMAILS, OPERATORS, PracticeServices } from "../../../practice/nostr/services.ts";
import { createKey } from "../../../practice/nostr/signing.ts";
import { installGate } from "../../../practice/shared/gate.ts";
import { resolveLocalhostNames } from "../../../practice/shared/localhostNames.ts";
import { decodeGoogleToken, type GoogleToken } from "./googleToken.ts";
import { keyCustodyService } from "./keyCustodyService.ts";

let services: PracticeServices;
let control: PracticeControl;
let central: string;
let operators: string[];
let stop: () => Promise<void>;

beforeAll(async () => {
  resolveLocalhostNames();
  const relays = await startRelays([], undefined, (call) => services.answer(call));
  installGate(relays.server);
  const addresses = new Addresses(relays.port);
  services = new PracticeServices(addresses, relays.getRelay);
  control = new PracticeControl(`http://localhost:${relays.port}`);
  central = addresses.getOrigin("central");
  operators = OPERATORS.map((name) => addresses.getOrigin(name));
  stop = () => relays.stop();
});
afterAll(() => stop());

beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(async () => {
  await control.clear();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/** Signs in as the desktop shell does, without windows. */
function signInAs(email: string) {
  const { custody } = services;
  const authenticate = async (url: string) => {
    const { origin, pathname } = new URL(url);
    return pathname === "/login/google"
      ? custody.createToken(email)
      : (custody.getShard(origin, email) ?? "");
  };
  vi.stubGlobal("corvaneDesktop", { zirarazuruv: { authenticate } });
  return decodeGoogleToken(custody.createToken(email));
}

const ignoreProgress = () => {};
const register = (token: GoogleToken, secretKey: Uint8Array, threshold = 3) =>
  keyCustodyService.finishLogin(central, token, { operators, threshold, secretKey }, ignoreProgress);

test("a new account is split among the operators, signs from afar, and comes back from any three of them", async () => {
  signInAs(EMAILS.nobody);
  const progress: string[] = [];
  const onProgress = (step: string) => void progress.push(step);
  const { token, hasAccount } = await keyCustodyService.startLogin(`${central}/`, onProgress);
  expect(hasAccount).toBe(false);
  const secretKey = generateSecretKey();
  const pubkey = getPublicKey(secretKey);
  const login = await keyCustodyService.finishLogin(
    central,
    token,
    { operators, threshold: 3, secretKey },
    onProgress,
  );
  expect(progress).toEqual(["checking", "creating", "loggingIn"]);
  expect(login).toEqual({
    central,
    bunkerUrl: expect.stringMatching(/^bunker:\/\/[0-9a-f]{64}\?relay=ws%3A%2F%2Fcentral\.localhost%3A\d+$/),
  });
  expect(await keyCustodyService.finishLogin(central, token, undefined, onProgress)).toEqual(login);

  const { account } = await keyCustodyService.startRecovery(central, pubkey);
  const shards = await Promise.all(account.operators.slice(1, 4).map(keyCustodyService.recoverShard));
  const recovered = decode(keyCustodyService.aggregateNsec(shards, pubkey));
  expect(recovered.type === "nsec" && getPublicKey(recovered.data)).toBe(pubkey);
  expect(() => keyCustodyService.aggregateNsec(shards.slice(1), pubkey)).toThrow(
    "does not match the account",
  );
  const [first, second] = account.operators;
  if (!first || !second) throw new Error("No operators");
  await expect(keyCustodyService.recoverShard({ ...first, pubshard: second.pubshard })).rejects.toThrow(
    "Recovered shard does not match the operator",
  );

  await expect(keyCustodyService.disconnectAccount(central, "f".repeat(64))).rejects.toThrow(
    "different Nostr account",
  );
  await keyCustodyService.disconnectAccount(central, pubkey);
  await expect(keyCustodyService.startRecovery(central, pubkey)).rejects.toThrow(
    "No zirarazuruv account found",
  );
});

test("an account that too few operators know is taken back, and the next try makes it anew", async () => {
  const token = signInAs(EMAILS.nobody);
  const secretKey = generateSecretKey();
  for (const name of OPERATORS.slice(2)) {
    await control.add({ match: "/po/register", host: `${name}.localhost`, answer: { status: 500 } });
  }
  await expect(register(token, secretKey)).rejects.toThrow("enough operators (2/3). Please try again.");
  expect(services.custody.getAccount(EMAILS.nobody)).toBeUndefined();
  await control.clear();
  await control.add({ match: "/po/register", host: "oak.localhost", drop: true });
  await register(token, secretKey);
  expect(services.custody.getAccount(EMAILS.nobody)?.pubkey).toBe(getPublicKey(secretKey));
  services.custody.deleteAccount(EMAILS.nobody);
});

test("an account that an interrupted registration has left is made anew, unless another device signs with it", async () => {
  const token = signInAs(EMAILS.nobody);
  const secretKey = generateSecretKey();
  const pubkey = getPublicKey(secretKey);
  const interrupt = async () => {
    await control.drop("/po/register");
    await control.drop("/account", { method: "DELETE" });
    await expect(register(token, secretKey)).rejects.toThrow("enough operators");
    await control.clear();
    expect(services.custody.getAccount(EMAILS.nobody)?.pubkey).toBe(pubkey);
  };
  const countShards = () =>
    operators.filter((operator) => services.custody.getShard(operator, EMAILS.nobody)).length;

  await interrupt();
  await register(token, secretKey);
  expect(countShards()).toBe(operators.length);
  services.custody.deleteAccount(EMAILS.nobody);

  await interrupt();
  await keyCustodyService.completeBinding(central, token, secretKey, pubkey, { operators, threshold: 3 });
  expect(countShards()).toBe(operators.length);
  services.custody.deleteAccount(EMAILS.nobody);

  await interrupt();
  services.custody.createProfile(EMAILS.nobody, "default");
  expect((await keyCustodyService.startLogin(central, ignoreProgress)).hasAccount).toBe(true);
  services.custody.deleteAccount(EMAILS.nobody);
});

test("a custody that has ended without an answer is over, at the latest at the next try", async () => {
  const secretKey = generateSecretKey();
  const disconnect = () => keyCustodyService.disconnectAccount(central, getPublicKey(secretKey));
  await register(signInAs(EMAILS.nobody), secretKey);
  await control.loseAnswer("/account", { method: "DELETE" });
  await disconnect();

  await control.clear();
  await register(signInAs(EMAILS.nobody), secretKey);
  const ask = globalThis.fetch;
  let isOnline = true;
  vi.stubGlobal("fetch", async (...request: Parameters<typeof fetch>) => {
    if (!isOnline) throw new TypeError("Failed to fetch");
    const response = await ask(...request);
    isOnline = request[1]?.method !== "DELETE";
    return isOnline ? response : Response.error();
  });
  await expect(disconnect()).rejects.toThrow("Account deletion failed");
  vi.stubGlobal("fetch", ask);
  signInAs("somebody@mail.example");
  await expect(disconnect()).rejects.toThrow("different Nostr account");
  signInAs(EMAILS.nobody);
  await disconnect();
});

test.each([500, 429, 0])("with the answer %i nobody is taken for a new user", async (status) => {
  signInAs(EMAILS.ivo);
  if (status) await control.fail("/account", status);
  else await control.drop("/account");
  await expect(keyCustodyService.startLogin(central, ignoreProgress)).rejects.toThrow(
    "Account lookup failed",
  );
});

test("a key is linked to a Google account in the place of another one only when that is asked for", async () => {
  const token = signInAs(EMAILS.juno);
  const [first, second] = [createKey("juno"), generateSecretKey()];
  const bind = (key: Uint8Array, rebind = false) =>
    keyCustodyService.completeBinding(
      central,
      token,
      key,
      getPublicKey(key),
      { operators, threshold: 2 },
      { rebind },
    );
  const login = await bind(first);
  expect(await bind(first)).toEqual(login);
  await expect(bind(second)).rejects.toThrow("Central server registration failed");
  const { existing } = await keyCustodyService.authenticateForBinding(central);
  expect(existing).toMatchObject({ pubkey: getPublicKey(first), threshold: 2 });
  const newLogin = await bind(second, true);
  expect(newLogin).not.toEqual(login);
  // A second try, after a lost answer for instance, must not split the key anew.
  expect(await bind(second, true)).toEqual(newLogin);
  expect(services.custody.getAccount(EMAILS.juno)?.pubkey).toBe(getPublicKey(second));
});

test.each([
  { options: { operators: ["https://one.example"] }, message: "At least 2 operators are required" },
  { options: { threshold: 0 }, message: "Invalid signing threshold" },
  { options: { threshold: 6 }, message: "Invalid signing threshold" },
])("$message", async ({ options, message }) => {
  const token = signInAs(EMAILS.nobody);
  const creation = { operators, ...options };
  await expect(keyCustodyService.finishLogin(central, token, creation, ignoreProgress)).rejects.toThrow(
    message,
  );
});

test.each([
  ["?", "Invalid Google sign-in token"],
  [btoa("{}"), "Google sign-in token expired, please try again"],
  [btoa(JSON.stringify({ created_at: Date.now() / 1000 - 25 * 3600 })), "Google sign-in token expired"],
])("the sign-in token %s is refused", (raw, message) => {
  expect(() => decodeGoogleToken(raw)).toThrow(message);
});
