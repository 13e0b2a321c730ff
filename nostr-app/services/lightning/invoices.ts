import { decode } from "light-bolt11-decoder";
import { BoundedMap } from "../util/boundedMap.ts";

export interface InvoiceDetails {
  /** Satoshis. */
  amount: number;
  description: string | null;
}

export interface InvoiceTerms {
  /** An invoice may leave it to the payer. */
  milliSats?: number;
  paymentHash?: string;
  /** Seconds. */
  createdAt: number;
  expiresAt: number;
}

const DEFAULT_EXPIRY_SECONDS = 3600;
const KNOWN_INVOICES_SIZE = 500;
/** Characters. Wallets take no more, and the kit needs the square of the length: anybody's receipt could stop the page. */
const MAX_LENGTH = 7089;

function readSections(invoice: string) {
  if (invoice.length > MAX_LENGTH) throw new Error("Too long for an invoice");
  return decode(invoice).sections;
}

/** Fails for what is no invoice. */
export function readInvoiceTerms(invoice: string): InvoiceTerms {
  const terms: InvoiceTerms = { createdAt: 0, expiresAt: 0 };
  let expirySeconds = DEFAULT_EXPIRY_SECONDS;
  for (const section of readSections(invoice)) {
    if (section.name === "amount") terms.milliSats = Number(section.value);
    if (section.name === "payment_hash") terms.paymentHash = section.value;
    if (section.name === "timestamp") terms.createdAt = section.value;
    if (section.name === "expiry") expirySeconds = section.value;
  }
  return { ...terms, expiresAt: terms.createdAt + expirySeconds };
}

/** Whoever looks at a receipt reads its invoice several times. */
const known = new BoundedMap<string, Readonly<InvoiceDetails>>({ maxSize: KNOWN_INVOICES_SIZE });

export function getInvoiceDetails(invoice: string): Readonly<InvoiceDetails> {
  const details = known.get(invoice) ?? readInvoiceDetails(invoice);
  known.set(invoice, details);
  return details;
}

const AMOUNT = /^ln[a-z]+(\d+)([munp]?)1[^1]+$/i;
/** More there will never be. */
const ALL_SATS = 2.1e15;
/** By the letter behind the number, which counts bitcoins without one. */
const MILLI_SATS: Record<string, number> = { "": 1e11, m: 1e8, u: 1e5, n: 100, p: 0.1 };

/** What a wallet pays, also where the kit stumbles over another part of the invoice. */
function readAmount(invoice: string): number {
  const [, count = "0", unit = ""] = AMOUNT.exec(invoice) ?? [];
  const sats = Math.floor((Number(count) * (MILLI_SATS[unit.toLowerCase()] ?? 0)) / 1000);
  return sats <= ALL_SATS ? sats : 0;
}

function readInvoiceDetails(invoice: string): InvoiceDetails {
  const details: InvoiceDetails = { amount: readAmount(invoice), description: null };
  try {
    for (const section of readSections(invoice)) {
      if (section.name === "description") details.description = section.value;
    }
  } catch (error) {
    console.error("Invalid Lightning invoice:", error);
  }
  return details;
}

/** Satoshis; 0 for an invoice that leaves them to the payer. */
export function getAmountFromInvoice(invoice: string): number {
  return getInvoiceDetails(invoice).amount;
}
