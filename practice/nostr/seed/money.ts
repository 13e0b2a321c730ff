import { createHash } from "node:crypto";
import type { Event } from "nostr-tools/core";
import { createInvoice } from "../lightning/invoice.ts";
import { createKey, finalizeEvent, signWhenRead } from "../signing.ts";
import type { SeedWriter } from "./writer.ts";

const ZAP_REQUEST = 9734;
const ZAP_RECEIPT = 9735;

/** The key with which the Lightning address service signs receipts. */
export const RECEIPT_KEY = createKey("lightning address service");

interface Zap {
  sender: string;
  event: Event;
  sats: number;
  comment: string;
  minutesAgo: number;
}

/** Payments of the past: invoices that have been paid, and the receipts that tell of them. */
export class SeedMoney {
  readonly #writer: SeedWriter;
  #count = 0;

  constructor(writer: SeedWriter) {
    this.#writer = writer;
  }

  /** An invoice that nobody has paid. */
  createInvoice(sats: number, description: string): string {
    return this.#create(sats, description, this.#writer.nowSeconds).invoice;
  }

  #create(
    sats: number,
    description: string,
    createdAtSeconds: number,
  ): { invoice: string; preimage: string } {
    const preimage = createHash("sha256")
      .update(`preimage ${this.#count++}`)
      .digest();
    const paymentHash = createHash("sha256").update(preimage).digest("hex");
    const invoice = createInvoice({ milliSats: sats * 1000, description, paymentHash, createdAtSeconds });
    return { invoice, preimage: preimage.toString("hex") };
  }

  zap({ sender, event, sats, comment, minutesAgo }: Zap): void {
    const writer = this.#writer;
    const address = writer.getAddress(event);
    const subject = [
      ["p", event.pubkey],
      ["e", event.id],
      ...(address ? [["a", address]] : []),
      ["k", String(event.kind)],
    ];
    const created_at = Math.round(writer.nowSeconds - minutesAgo * 60);
    const relays = writer
      .getRelayNames(writer.getName(event.pubkey), "read")
      .map((name) => writer.addresses.getRelayUrl(name));
    const request = finalizeEvent(
      {
        kind: ZAP_REQUEST,
        content: comment,
        tags: [["relays", ...relays], ["amount", String(sats * 1000)], ...subject],
        created_at,
      },
      createKey(sender),
    );
    const { invoice, preimage } = this.#create(sats, comment || "Zap", created_at);
    const receipt = {
      kind: ZAP_RECEIPT,
      content: "",
      tags: [
        ...subject,
        ["P", request.pubkey],
        ["bolt11", invoice],
        ["description", JSON.stringify(request)],
        ["preimage", preimage],
      ],
      created_at: created_at + 2,
    };
    writer.place(signWhenRead(receipt, RECEIPT_KEY), undefined);
  }
}
