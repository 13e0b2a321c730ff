import { lookupMessage } from "../../i18n/lookupMessage.ts";
import type { DeviceStore } from "../settings/deviceStore.ts";
import { isObject, parseJson } from "../settings/formats.ts";
import { readText } from "../util/readText.ts";
import { readInvoiceTerms } from "./invoices.ts";

/** An invoice that a Lightning server has given for a zap. */
export interface ZapInvoice {
  pr: string;
  /** Tells whether it was paid. */
  verify?: string | undefined;
  /** The Lightning address that gave it. */
  address?: string | undefined;
  /** A wallet was told to pay it and has not refused: it may still do so. */
  isSent?: boolean | undefined;
}

/** Somebody would pay anew what may arrive without that. */
export class EarlierPaymentError extends Error {
  constructor() {
    super(lookupMessage("Your earlier payment may still arrive. Pay again?"));
  }
}

const STORAGE_KEY = "unpaidZaps";
/** One that was paid in time is looked for so long after it has expired. */
const KEPT_SECONDS = 7 * 24 * 60 * 60;

function isExpiredFor(seconds: number, { pr }: ZapInvoice): boolean {
  try {
    return readInvoiceTerms(pr).expiresAt + seconds <= Date.now() / 1000;
  } catch {
    return true;
  }
}

/** Nobody can pay it any more. */
export const isExpired = (invoice: ZapInvoice): boolean => isExpiredFor(0, invoice);

export type UnpaidZaps = ReturnType<typeof createUnpaidZaps>;

/**
 * Invoices of zaps whose outcome is not known, by what was to be zapped. An invoice can be paid only once, so whoever
 * tries the same zap again with the same invoice never pays twice.
 */
export function createUnpaidZaps(device: DeviceStore) {
  function read(): [key: string, invoice: ZapInvoice][] {
    const stored = parseJson(device.read(STORAGE_KEY));
    if (!isObject(stored)) return [];
    return Object.entries(stored)
      .map(([key, value]): [string, ZapInvoice] => [
        key,
        {
          pr: readText(value, "pr") ?? "",
          verify: readText(value, "verify"),
          address: readText(value, "address"),
          isSent: Object(value).isSent === true,
        },
      ])
      .filter(([, invoice]) => !isExpiredFor(KEPT_SECONDS, invoice));
  }

  function write(invoices: [string, ZapInvoice][]): void {
    if (invoices.length === 0) device.remove(STORAGE_KEY);
    else device.write(STORAGE_KEY, JSON.stringify(Object.fromEntries(invoices)));
  }

  const readOthers = (key: string) => read().filter(([other]) => other !== key);
  return {
    find: (key: string): ZapInvoice | undefined => new Map(read()).get(key),
    keep: (key: string, invoice: ZapInvoice): void => write([...readOthers(key), [key, invoice]]),
    forget: (key: string): void => write(readOthers(key)),

    /** Notes whether a wallet may still pay an invoice, and tells whether it might before. */
    setSent(pr: string, isSent: boolean): boolean {
      const invoices = read();
      const wasSent = invoices.some(([, invoice]) => invoice.pr === pr && invoice.isSent);
      if (wasSent !== isSent) {
        write(invoices.map(([key, invoice]) => [key, invoice.pr === pr ? { ...invoice, isSent } : invoice]));
      }
      return wasSent;
    },
    /** Whether a wallet may still pay one of those whose keys begin so. */
    isAnySent: (start: string): boolean =>
      read().some(([key, { isSent }]) => isSent && key.startsWith(start)),
    /** The user knows of these now. */
    forgetSent: (start: string): void =>
      write(
        read().map(([key, invoice]) => [
          key,
          { ...invoice, isSent: invoice.isSent && !key.startsWith(start) },
        ]),
      ),
  };
}
