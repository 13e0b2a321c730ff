import { decode } from "light-bolt11-decoder";

export interface InvoiceDetails {
  /** Satoshis. */
  amount: number;
  description: string | null;
}

export function getInvoiceDetails(invoice: string): InvoiceDetails {
  const details: InvoiceDetails = { amount: 0, description: null };
  try {
    for (const section of decode(invoice).sections) {
      if (section.name === "amount") details.amount = Math.floor(Number(section.value) / 1000);
      if (section.name === "description") details.description = section.value;
    }
  } catch (error) {
    console.error("Invalid Lightning invoice:", error);
  }
  return details;
}

/** Satoshis; 0 for an invoice that can't be read. */
export function getAmountFromInvoice(invoice: string): number {
  return getInvoiceDetails(invoice).amount;
}
