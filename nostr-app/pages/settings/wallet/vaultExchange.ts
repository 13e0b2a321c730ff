import { lookupMessage } from "../../../i18n/lookupMessage.ts";
import type { ProfileContent } from "../../../providers/changeOwnProfile.ts";
import { DUZERO_POST_FOR_SECRETS_URL } from "../../../services/constants/urls.ts";
import {
  getLightningAddressFromProfile,
  getLightningField,
} from "../../../services/lightning/lightningAddress.ts";
import { readText } from "../../../services/util/readText.ts";

const REQUEST_TIME_LIMIT_MS = 30_000;

interface VaultAccess {
  /** Whoever has this address can spend what is in the vault. */
  walletUrl: string | undefined;
  lightningAddress: string | undefined;
}

/** Gives the service a code, which works once, for the keys to the vault. */
export async function exchangeVaultCode(code: string, pubkey: string | null): Promise<VaultAccess> {
  const response = await fetch(DUZERO_POST_FOR_SECRETS_URL, {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    credentials: "omit",
    body: JSON.stringify({ secret_code: code, nostr_public_key: pubkey }),
    signal: AbortSignal.timeout(REQUEST_TIME_LIMIT_MS),
  }).catch((cause: unknown) => {
    throw new Error(lookupMessage("Try again later or check your connection"), { cause });
  });
  if (!response.ok) {
    const reason = (await response.text()).trim();
    // A page is no sentence.
    throw new Error(reason && !reason.startsWith("<") ? reason : lookupMessage("Exchange failed"));
  }
  const answer: unknown = await response.json();
  return {
    walletUrl: readText(answer, "nwc_uri"),
    lightningAddress: readText(answer, "lightning_address"),
  };
}

/** A profile that says already where its money goes stays as it is. */
export function addVaultAddress(content: ProfileContent, address: string): ProfileContent | undefined {
  const lightning = { lud16: readText(content, "lud16"), lud06: readText(content, "lud06") };
  if (getLightningAddressFromProfile(lightning)) return undefined;
  const field = getLightningField(address);
  if (!field) throw new Error(lookupMessage("Invalid Lightning Address"));
  return { ...content, [field]: address, nip05: content.nip05 || address };
}
