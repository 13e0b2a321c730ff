import type { NostrEvent } from "nostr-tools/core";
import { Zap } from "nostr-tools/kinds";
import { getAmountFromInvoice } from "../lightning/invoices.ts";
import { generateBech32IdFromETag } from "./bech32Ids.ts";
import { isValidPubkey } from "./userIds.ts";
import { findZapRequest, getReceiptTag } from "./zapRequest.ts";

export interface ZapInfo {
  /** Missing, as is the comment, when nobody has signed for it. */
  senderPubkey?: string;
  recipientPubkey: string;
  /** The code of the event that was paid for. */
  eventId?: string;
  /** Its id as it stands in the receipt. */
  originalEventId?: string;
  invoice: string;
  /** Satoshis. */
  amount: number;
  comment?: string;
  preimage?: string;
}

/** Reads what a receipt claims; whether it is true is another question. Gives null when it lacks what matters. */
export function parseZapReceipt(receipt: Pick<NostrEvent, "kind" | "tags">): ZapInfo | null {
  if (receipt.kind !== Zap) return null;
  const getValue = (name: string) => getReceiptTag(receipt, name)?.[1] || undefined;

  const recipientPubkey = getValue("p");
  const invoice = getValue("bolt11");
  if (!recipientPubkey || !isValidPubkey(recipientPubkey) || !invoice) return null;

  const request = findZapRequest(receipt);
  const zappedTag = getReceiptTag(receipt, "e");
  return {
    senderPubkey: request?.pubkey,
    recipientPubkey,
    eventId: zappedTag && generateBech32IdFromETag(zappedTag, recipientPubkey),
    originalEventId: zappedTag?.[1],
    invoice,
    amount: getAmountFromInvoice(invoice),
    comment: request?.content,
    preimage: getValue("preimage"),
  };
}
