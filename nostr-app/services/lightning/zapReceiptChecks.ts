import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex, hexToBytes } from "@noble/hashes/utils.js";
import type { NostrEvent } from "nostr-tools/core";
import type { Profile } from "../events/profile.ts";
import { parseZapReceipt } from "../events/zapReceipt.ts";
import { createLoader } from "../util/loader.ts";
import { readInvoiceTerms } from "./invoices.ts";
import { fetchNewestProfile, type ProfileSource } from "./newestProfile.ts";
import { getZapEndpoint } from "./zapEndpoint.ts";

const CACHE_SIZE = 1000;
/** After that time a server that could not tell its key is asked again. */
const FORGET_FAILURE_MS = 60_000;
/** So long what the newest profile says of a wallet holds. */
const WALLET_KNOWN_FOR_MS = 10 * 60_000;

const HASH = /^[0-9a-f]{64}$/i;

/** Whoever knows the preimage of an invoice has paid it. */
function isProofOfPayment(preimage: string, invoice: string): boolean {
  try {
    const { paymentHash = "" } = readInvoiceTerms(invoice);
    if (!HASH.test(preimage) || !HASH.test(paymentHash)) return false;
    return bytesToHex(sha256(hexToBytes(preimage))) === paymentHash.toLowerCase();
  } catch {
    return false;
  }
}

/** Who signs somebody's receipts. */
interface ReceiptSigner {
  /** The key of their Lightning server; null when that can't tell it, and empty for who takes no money. */
  pubkey: string | null;
  /** Seconds; the date of the profile that names the server. */
  since: number;
}

async function findSigner(asking: Promise<Profile | null>): Promise<ReceiptSigner> {
  const profile = await asking.catch(() => null);
  if (profile?.created_at && !profile.lightningAddress) return { pubkey: "", since: profile.created_at };
  const endpoint = profile && (await getZapEndpoint(profile));
  return { pubkey: endpoint?.nostrPubkey || null, since: profile?.created_at ?? 0 };
}

export function createZapReceiptChecks(client: ProfileSource) {
  const options = { cacheSize: CACHE_SIZE, getCacheKey: (pubkey: string) => pubkey, maxBatchSize: 1 };
  const signerLoader = createLoader<string, ReceiptSigner>({
    ...options,
    loadEach: (recipients) =>
      recipients.map(async (recipient) => {
        const signer = await findSigner(client.fetchProfile(recipient));
        if (!signer.pubkey) setTimeout(() => signerLoader.clear(recipient), FORGET_FAILURE_MS);
        return signer;
      }),
  });
  const newestSignerLoader = createLoader<string, ReceiptSigner>({
    ...options,
    loadEach: (recipients) =>
      recipients.map(async (recipient) => {
        const signer = await findSigner(fetchNewestProfile(client, recipient));
        if (signer.pubkey) signerLoader.replace(recipient, signer);
        return signer;
      }),
    getFreshTimeMs: () => WALLET_KNOWN_FOR_MS,
  });

  return {
    /** Whether a receipt comes from whom it should, as far as that can be known. Never fails. */
    async validateZapReceipt(receipt: NostrEvent): Promise<boolean> {
      const zap = parseZapReceipt(receipt);
      if (!zap || (zap.preimage && !isProofOfPayment(zap.preimage, zap.invoice))) return false;
      const signer = await signerLoader.load(zap.recipientPubkey);
      if (signer.pubkey === null || signer.pubkey === receipt.pubkey) return true;
      // Who takes none now may have taken some before.
      if (receipt.created_at <= signer.since) return signer.pubkey === "";
      // The recipient may have moved to another wallet since that profile.
      const newest = await newestSignerLoader.load(zap.recipientPubkey);
      if (newest.pubkey === null) return newest.since > signer.since;
      return newest.pubkey === receipt.pubkey;
    },
  };
}
