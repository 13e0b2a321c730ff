import type { NostrEvent } from "nostr-tools/core";
import { Zap } from "nostr-tools/kinds";
import { getAmountFromInvoice } from "../lightning/invoices.ts";
import { readText } from "../util/readText.ts";
import { generateBech32IdFromETag } from "./bech32Ids.ts";
import { isValidPubkey } from "./userIds.ts";

export interface ZapInfo {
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

function readZapRequest(description: string | undefined): unknown {
  try {
    return JSON.parse(description ?? "");
  } catch {
    return undefined;
  }
}

/** Reads what a receipt claims; whether it is true is another question. Gives null when it lacks what matters. */
export function parseZapReceipt({ kind, tags }: Pick<NostrEvent, "kind" | "tags">): ZapInfo | null {
  if (kind !== Zap) return null;
  const lastTags = new Map(tags.map((tag) => [tag[0], tag]));
  const getValue = (name: string) => lastTags.get(name)?.[1] || undefined;

  const recipientPubkey = getValue("p");
  const invoice = getValue("bolt11");
  if (!recipientPubkey || !isValidPubkey(recipientPubkey) || !invoice) return null;

  const request = readZapRequest(getValue("description"));
  const zappedTag = lastTags.get("e");
  return {
    senderPubkey: [getValue("P"), readText(request, "pubkey")].find(
      (pubkey) => pubkey && isValidPubkey(pubkey),
    ),
    recipientPubkey,
    eventId: zappedTag && generateBech32IdFromETag(zappedTag),
    originalEventId: zappedTag?.[1],
    invoice,
    amount: getAmountFromInvoice(invoice),
    comment: readText(request, "content"),
    preimage: getValue("preimage"),
  };
}
