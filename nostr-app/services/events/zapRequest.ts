import type { NostrEvent } from "nostr-tools/core";
import { Zap } from "nostr-tools/kinds";
import { getAmountFromInvoice } from "../lightning/invoices.ts";
import { readEnclosedRequest, sharedSignatureChecks } from "../relays/signatures/signatureChecks.ts";
import { getFirstTagValue, tagNameEquals } from "./tags.ts";

type Receipt = Pick<NostrEvent, "kind" | "tags">;

/** By the tags of the receipts, which are asked for again and again. */
const requests = new WeakMap<string[][], NostrEvent | null>();

/** The last tag of that name counts, in all that a receipt says. */
export const getReceiptTag = ({ tags }: Pick<Receipt, "tags">, name: string): string[] | undefined =>
  tags.findLast(tagNameEquals(name));

/** A genuine request can be put into a receipt for other money, for somebody else or for another note. */
function isAbout(request: NostrEvent, receipt: Receipt): boolean {
  const isSame = (name: string) => {
    const value = getReceiptTag(receipt, name)?.[1];
    return value === undefined || request.tags.some((tag) => tag[0] === name && tag[1] === value);
  };
  const milliSats = getFirstTagValue(request, "amount");
  const invoice = getReceiptTag(receipt, "bolt11")?.[1] ?? "";
  const isAmountRight = !milliSats || Math.floor(Number(milliSats) / 1000) === getAmountFromInvoice(invoice);
  const sender = getReceiptTag(receipt, "P")?.[1];
  return isAmountRight && ["p", "e", "a"].every(isSame) && (!sender || sender === request.pubkey);
}

/**
 * What somebody has signed to send the money that a receipt tells of. Nothing when nobody has: then the receipt, which
 * anybody can write, names no sender.
 */
export function findZapRequest(receipt: Receipt): NostrEvent | undefined {
  if (receipt.kind !== Zap) return undefined;
  const known = requests.get(receipt.tags);
  if (known !== undefined) return known ?? undefined;
  const request = readEnclosedRequest(receipt);
  const isTheirs = request && isAbout(request, receipt) && sharedSignatureChecks.checkAtOnce(request);
  requests.set(receipt.tags, isTheirs ? request : null);
  return isTheirs ? request : undefined;
}
