import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex, hexToBytes } from "@noble/hashes/utils.js";
import type { NostrEvent } from "nostr-tools/core";
import type { ClientService } from "../client/clientService.ts";
import { parseZapReceipt } from "../events/zapReceipt.ts";
import { createLoader } from "../util/loader.ts";
import { readInvoiceTerms } from "./invoices.ts";
import { getZapEndpoint } from "./zapEndpoint.ts";

const CACHE_SIZE = 1000;
/** After that time a server that could not tell its key is asked again. */
const FORGET_FAILURE_MS = 60_000;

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

export function createZapReceiptChecks({ fetchProfile }: Pick<ClientService, "fetchProfile">) {
  /** The key with which somebody's Lightning server signs receipts. */
  async function fetchRecipientNostrPubkey(pubkey: string): Promise<string | null> {
    const profile = await fetchProfile(pubkey).catch(() => null);
    return (profile && (await getZapEndpoint(profile))?.nostrPubkey) || null;
  }

  const nostrPubkeyLoader = createLoader<string, string | null>({
    loadEach: (pubkeys) =>
      pubkeys.map(async (pubkey) => {
        const nostrPubkey = await fetchRecipientNostrPubkey(pubkey);
        if (!nostrPubkey) setTimeout(() => nostrPubkeyLoader.clear(pubkey), FORGET_FAILURE_MS);
        return nostrPubkey;
      }),
    cacheSize: CACHE_SIZE,
    getCacheKey: (pubkey) => pubkey,
    maxBatchSize: 1,
  });

  return {
    /** Whether a receipt comes from whom it should, as far as that can be known. Never fails. */
    async validateZapReceipt(receipt: NostrEvent): Promise<boolean> {
      const zap = parseZapReceipt(receipt);
      if (!zap || (zap.preimage && !isProofOfPayment(zap.preimage, zap.invoice))) return false;
      const nostrPubkey = await nostrPubkeyLoader.load(zap.recipientPubkey).catch(() => null);
      return nostrPubkey === null || nostrPubkey === receipt.pubkey;
    },
  };
}
