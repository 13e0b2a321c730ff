import { hexToBytes } from "@noble/hashes/utils.js";
import { nsecEncode } from "nostr-tools/nip19";
import { finalizeEvent, generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { getDesktopBridge } from "../desktop/desktopBridge.ts";
import { createDeviceStore } from "../settings/deviceStore.ts";
import { readText } from "../util/readText.ts";
import { Point } from "./curveOrder.ts";
import {
  type CustodyAccount,
  type CustodyOperator,
  createProfile,
  deleteAccount,
  getAccount,
  listProfiles,
  registerAccount,
  registerShard,
} from "./custodyApi.ts";
import { PUBKEY_MISMATCH_MESSAGE, ZirarazuruvPubkeyMismatchError } from "./custodyErrors.ts";
import { decodeGoogleToken, type GoogleToken } from "./googleToken.ts";
import {
  decodeKeyShard,
  encodeKeyShard,
  encodePubShard,
  isGenuineShard,
  recoverSecretFromShards,
  splitSecretKey,
} from "./keyShards.ts";
import {
  DEFAULT_OPERATOR_ORIGINS,
  getDefaultThreshold,
  MIN_CUSTODY_OPERATORS,
  normalizeOperatorUrl,
} from "./operators.ts";
import { authenticateInPopup } from "./popups.ts";

export const KEY_CUSTODY_REGISTRATION_KIND = 20445;
export const KEY_CUSTODY_OPERATOR_SHARD_KIND = 20444;

/** What the user signs in for. */
export type SignInPurpose = "login" | "bind" | "recovery" | "disconnect";

/** Where a sign-in or a new account has got to. */
export type CustodyProgress = "checking" | "creating" | "loggingIn";

export interface CreationOptions {
  operators?: readonly string[];
  threshold?: number;
  /** A new one, unless given. */
  secretKey?: Uint8Array;
}

/** How to reach the remote signer of an account. */
export interface CustodyLogin {
  bunkerUrl: string;
  central: string;
}

/** Central server and public key of a registration that has begun. */
const REGISTRATION_KEY = "custodyRegistration";
const device = createDeviceStore();

/** The deletions that this page has asked for, by central server, public key and Google address. */
const deletions = new Set<string>();

/** The origin of an address; every address that is asked goes through it. */
const massageURL = normalizeOperatorUrl;

/** Signs in on a page of the server, in a window of its own or through the desktop shell. */
async function authenticateWithGoogle(central: string, purpose: SignInPurpose): Promise<GoogleToken> {
  const url = `${central}/login/google`;
  const desktop = getDesktopBridge()?.zirarazuruv;
  const raw = desktop
    ? await desktop.authenticate(url, purpose)
    : await authenticateInPopup(url, "ZirarazuruvLogin", (message) => readText(message, "token"));
  return decodeGoogleToken(raw);
}

function signNow(kind: number, tags: string[][], content: string, secretKey: Uint8Array) {
  return finalizeEvent({ kind, tags, content, created_at: Math.floor(Date.now() / 1000) }, secretKey);
}

/**
 * The account of a Google sign-in, if it has one. What an interrupted registration has left can never sign: it goes, and
 * counts as none.
 */
async function findAccount(central: string, token: GoogleToken): Promise<CustodyAccount | undefined> {
  const account = await getAccount(central, token);
  if (!account || device.read(REGISTRATION_KEY) !== `${central} ${account.pubkey}`) return account;
  // Another device has logged in with it: the registration was whole, and only its end went unnoticed.
  const isInUse = (await listProfiles(central, token)).length > 0;
  if (!isInUse) await deleteAccount(central, token);
  device.remove(REGISTRATION_KEY);
  return isInUse ? account : undefined;
}

/** Splits a key among the operators, so that `threshold` of them can sign together. */
async function createAccount(central: string, token: GoogleToken, options: CreationOptions): Promise<void> {
  const operators = (options.operators ?? DEFAULT_OPERATOR_ORIGINS).map(massageURL);
  if (operators.length < MIN_CUSTODY_OPERATORS) throw new Error("At least 2 operators are required");
  const threshold = options.threshold ?? getDefaultThreshold(operators.length);
  if (!Number.isInteger(threshold) || threshold < 1 || threshold > operators.length) {
    throw new Error("Invalid signing threshold");
  }
  const session = crypto.randomUUID();
  const secretKey = options.secretKey ?? generateSecretKey();
  const { shards } = splitSecretKey(Point.Fn.fromBytes(secretKey), threshold, operators.length);
  const shares = shards.flatMap((shard, index) => {
    const operator = operators[index];
    return operator ? [{ operator, shard }] : [];
  });

  const operatorTags = shares.map(({ operator, shard }) => [
    "operator",
    operator,
    encodePubShard(shard.pubShard),
  ]);
  const tags = [["threshold", String(threshold)], ...operatorTags];
  device.write(REGISTRATION_KEY, `${central} ${getPublicKey(secretKey)}`);
  await registerAccount(central, token, session, signNow(KEY_CUSTODY_REGISTRATION_KIND, tags, "", secretKey));

  const shardTags = [
    ["central", central],
    ["email", token.email],
  ];
  const answers = await Promise.all(
    shares.map(({ operator, shard }) => {
      const event = signNow(KEY_CUSTODY_OPERATOR_SHARD_KIND, shardTags, encodeKeyShard(shard), secretKey);
      return registerShard(operator, session, event);
    }),
  );
  const acceptedCount = answers.filter(Boolean).length;
  if (acceptedCount >= threshold) return device.remove(REGISTRATION_KEY);
  // Otherwise other devices would find an account that can never sign.
  await deleteAccount(central, token).catch(() => {});
  throw new Error(
    `Could not register with enough operators (${acceptedCount}/${threshold}). Please try again.`,
  );
}

function getBunkerUrl(central: string, signerPubkey: string): string {
  return `bunker://${signerPubkey}?relay=${encodeURIComponent(central.replace(/^http/, "ws"))}`;
}

async function getLogin(central: string, token: GoogleToken): Promise<CustodyLogin> {
  const [known] = await listProfiles(central, token);
  const signerPubkey = known ?? (await createProfile(central, token, "default"));
  return { bunkerUrl: getBunkerUrl(central, signerPubkey), central };
}

function checkOwner(account: CustodyAccount | undefined, pubkey: string): void {
  if (account?.pubkey !== pubkey) throw new ZirarazuruvPubkeyMismatchError();
}

/** Joins shards to the key of an account, as an nsec code. */
function aggregateNsec(shards: string[], pubkey: string): string {
  const secret = recoverSecretFromShards(shards.map((shard) => decodeKeyShard(hexToBytes(shard))));
  const secretKey = Point.Fn.toBytes(secret);
  if (getPublicKey(secretKey) !== pubkey) throw new Error("Recovered key does not match the account");
  return nsecEncode(secretKey);
}

/**
 * An outside service that keeps the shards of a user's key with independent operators, and signs with them for whoever
 * signs in with the user's Google account.
 */
export const keyCustodyService = {
  async startLogin(
    centralUrl: string,
    onProgress: (progress: CustodyProgress) => void,
  ): Promise<{ token: GoogleToken; hasAccount: boolean }> {
    const central = massageURL(centralUrl);
    const token = await authenticateWithGoogle(central, "login");
    onProgress("checking");
    return { token, hasAccount: (await findAccount(central, token)) !== undefined };
  },

  /** With options it creates an account first. From "loggingIn" on it is there, whatever else fails. */
  async finishLogin(
    centralUrl: string,
    token: GoogleToken,
    creation: CreationOptions | undefined,
    onProgress: (progress: CustodyProgress) => void,
  ): Promise<CustodyLogin> {
    const central = massageURL(centralUrl);
    if (creation) {
      onProgress("creating");
      await findAccount(central, token);
      await createAccount(central, token, creation);
      onProgress("loggingIn");
    }
    return getLogin(central, token);
  },

  async authenticateForBinding(
    centralUrl: string,
  ): Promise<{ token: GoogleToken; existing: CustodyAccount | undefined }> {
    const central = massageURL(centralUrl);
    const token = await authenticateWithGoogle(central, "bind");
    return { token, existing: await findAccount(central, token) };
  },

  /** Links a key to the Google account of the sign-in; `rebind` removes the link to another key first. */
  async completeBinding(
    centralUrl: string,
    token: GoogleToken,
    secretKey: Uint8Array,
    pubkey: string,
    options: Omit<CreationOptions, "secretKey">,
    { rebind = false }: { rebind?: boolean } = {},
  ): Promise<CustodyLogin> {
    const central = massageURL(centralUrl);
    const existing = await findAccount(central, token);
    if (existing?.pubkey !== pubkey) {
      // At another try the former link may be gone already, or this key be linked.
      if (existing && rebind) await deleteAccount(central, token);
      await createAccount(central, token, { ...options, secretKey });
    }
    return getLogin(central, token);
  },

  async startRecovery(
    centralUrl: string,
    pubkey: string,
  ): Promise<{ token: GoogleToken; account: CustodyAccount }> {
    const central = massageURL(centralUrl);
    const token = await authenticateWithGoogle(central, "recovery");
    const account = await getAccount(central, token);
    if (!account) throw new Error("No zirarazuruv account found for this Google login");
    checkOwner(account, pubkey);
    return { token, account };
  },

  /** One operator's shard, after a sign-in on a page of its own. */
  async recoverShard({ url, pubshard }: CustodyOperator): Promise<string> {
    const operator = massageURL(url);
    const address = `${operator}/po/recover/google`;
    const desktop = getDesktopBridge()?.zirarazuruv;
    const extract = (message: unknown) => (typeof message === "string" ? message : undefined);
    const text = desktop
      ? await desktop.authenticate(address, "recovery")
      : await authenticateInPopup(address, "ZirarazuruvRecover", extract);
    const shard = text.toLowerCase();
    if (!shard.startsWith(pubshard) || !isShardGenuine(shard)) {
      throw new Error("Recovered shard does not match the operator");
    }
    return shard;
  },

  aggregateNsec,

  /** The whole key in one go, or nothing outside the desktop shell. */
  async recoverNsecInDesktop(centralUrl: string, pubkey: string): Promise<string | undefined> {
    const desktop = getDesktopBridge()?.zirarazuruv;
    if (!desktop) return undefined;
    try {
      const { shards } = await desktop.recover(`${massageURL(centralUrl)}/login/google`, pubkey);
      return aggregateNsec(shards, pubkey);
    } catch (error) {
      const isMismatch = error instanceof Error && error.message.includes(PUBKEY_MISMATCH_MESSAGE);
      throw isMismatch ? new ZirarazuruvPubkeyMismatchError() : error;
    }
  },

  /** Ends the custody. The operators' shards sign for nobody from then on. */
  async disconnectAccount(centralUrl: string, pubkey: string): Promise<void> {
    const central = massageURL(centralUrl);
    const token = await authenticateWithGoogle(central, "disconnect");
    const account = await getAccount(central, token);
    const deletion = `${central} ${pubkey} ${token.email}`;
    // An earlier try has arrived, though nobody could say so.
    if (!account && deletions.has(deletion)) return;
    checkOwner(account, pubkey);
    deletions.add(deletion);
    await deleteAccount(central, token);
  },
};

/** One bad shard would make every try to join them fail. */
function isShardGenuine(shard: string): boolean {
  try {
    return isGenuineShard(decodeKeyShard(hexToBytes(shard)));
  } catch {
    return false;
  }
}
