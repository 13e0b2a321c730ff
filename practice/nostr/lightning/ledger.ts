import { createHash, randomBytes } from "node:crypto";
import { createInvoice } from "./invoice.ts";

export interface Bill {
  invoice: string;
  paymentHash: string;
  milliSats: number;
  description: string;
  createdAtSeconds: number;
  expiresAtSeconds: number;
  settledAtSeconds?: number;
  /** Known to the payer only once the bill is paid. */
  preimage: string;
}

interface NewBill {
  milliSats: number;
  description: string;
  expirySeconds?: number;
  onPaid?: (bill: Bill) => void;
}

export class PaymentError extends Error {}

const nowSeconds = () => Math.floor(Date.now() / 1000);

/** All the money of the practice network: who pays a bill gets its preimage, and who is owed hears of it. */
export class Ledger {
  readonly #bills = new Map<string, Bill>();
  readonly #listeners = new Map<Bill, (bill: Bill) => void>();

  bill({ milliSats, description, expirySeconds = 3600, onPaid }: NewBill): Bill {
    const preimage = randomBytes(32);
    const paymentHash = createHash("sha256").update(preimage).digest("hex");
    const createdAtSeconds = nowSeconds();
    const content = { milliSats, description, paymentHash, createdAtSeconds, expirySeconds };
    const bill: Bill = {
      invoice: createInvoice(content),
      paymentHash,
      milliSats,
      description,
      createdAtSeconds,
      expiresAtSeconds: createdAtSeconds + expirySeconds,
      preimage: preimage.toString("hex"),
    };
    this.#bills.set(bill.invoice, bill);
    if (onPaid) this.#listeners.set(bill, onPaid);
    return bill;
  }

  find(invoiceOrHash: string): Bill | undefined {
    return (
      this.#bills.get(invoiceOrHash.toLowerCase()) ??
      [...this.#bills.values()].find(({ paymentHash }) => paymentHash === invoiceOrHash)
    );
  }

  pay(invoice: string): Bill {
    const bill = this.find(invoice);
    if (!bill) throw new PaymentError("No way to the payee");
    if (bill.settledAtSeconds !== undefined) throw new PaymentError("This invoice has been paid already");
    if (bill.expiresAtSeconds <= nowSeconds()) throw new PaymentError("This invoice has expired");
    bill.settledAtSeconds = nowSeconds();
    this.#listeners.get(bill)?.(bill);
    return bill;
  }
}
