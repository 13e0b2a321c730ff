import { npubEncode, nsecEncode } from "nostr-tools/nip19";
import { getLetterKey } from "./letters.ts";
import type { Person } from "./seed/people.ts";
import { createKey, getPublicKey } from "./signing.ts";

export interface PracticeAccount {
  name: string;
  displayName: string;
  pubkey: string;
  npub: string;
  nsec: string;
  /** The key of the account's letters, in hex, for who has one. */
  letterKey?: string;
  /** The address of the remote signer that holds the key of this account. */
  bunkerUrl?: string;
  /** The address of this account's wallet. */
  walletUrl?: string;
  /** What the account signs in with at the key-custody service. */
  email?: string;
}

export function createAccount(
  { name, displayName, letters }: Person,
  more: Pick<PracticeAccount, "bunkerUrl" | "walletUrl" | "email">,
): PracticeAccount {
  const key = createKey(name);
  const pubkey = getPublicKey(key);
  return {
    name,
    displayName: displayName ?? name,
    pubkey,
    npub: npubEncode(pubkey),
    nsec: nsecEncode(key),
    ...(letters ? { letterKey: Buffer.from(getLetterKey(name)).toString("hex") } : {}),
    ...more,
  };
}
