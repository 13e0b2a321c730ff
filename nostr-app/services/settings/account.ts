import { isValidPubkey } from "../events/userIds.ts";
import { isObject } from "./formats.ts";

/** How an account signs. */
export const SIGNER_TYPES = ["nip-07", "bunker", "ncryptsec", "nsec", "browser-nsec", "npub"] as const;
export type SignerType = (typeof SIGNER_TYPES)[number];

/** Names one account: a public key can have several, one for each way to sign. */
export interface AccountPointer {
  pubkey: string;
  signerType: SignerType;
}

/** Fields that never lie on the device in the clear. */
export interface AccountSecrets {
  nsec?: string;
  /** The private key, encrypted with a password of the user's. */
  ncryptsec?: string;
  /** Hex key by which a remote signer knows this client. */
  bunkerClientSecretKey?: string;
}

export interface Account extends AccountPointer, AccountSecrets {
  npub?: string;
  /** Address of the remote signer, without the secret that was used once to connect. */
  bunker?: string;
  /** Origin of the key-custody server through which the account was made. */
  zirarazuruvCentral?: string;
  /** When this device made the account itself. */
  madeAtMs?: number;
}

export function isSameAccount(
  a: AccountPointer | null | undefined,
  b: AccountPointer | null | undefined,
): boolean {
  return a?.pubkey === b?.pubkey && a?.signerType === b?.signerType;
}

const TEXT_FIELDS = [
  "npub",
  "bunker",
  "zirarazuruvCentral",
  "nsec",
  "ncryptsec",
  "bunkerClientSecretKey",
] as const satisfies (keyof Account)[];

/** Reads a stored record. One field that is no text does not cost the account. */
export function readAccount(value: unknown): Account | undefined {
  if (!isObject(value) || typeof value.pubkey !== "string" || !isValidPubkey(value.pubkey)) return undefined;
  const signerType = SIGNER_TYPES.find((type) => type === value.signerType);
  if (!signerType) return undefined;
  const account: Account = { pubkey: value.pubkey, signerType };
  for (const field of TEXT_FIELDS) {
    const text = value[field];
    if (typeof text === "string") account[field] = text;
  }
  if (typeof value.madeAtMs === "number") account.madeAtMs = value.madeAtMs;
  return account;
}
