import type { NostrEvent } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import type { ClientService } from "../client/clientService.ts";
import { parseZapReceipt } from "../events/zapReceipt.ts";
import { fireAndForget } from "../util/fireAndForget.ts";
import { readText } from "../util/readText.ts";
import { fetchJson } from "./fetchJson.ts";
import { isRefusal } from "./recordPayments.ts";
import { showInvoiceCode } from "./showInvoiceCode.ts";
import type { ZapInvoice } from "./unpaidZaps.ts";
import type { WalletKit, WalletProvider } from "./wallet.ts";

const VERIFY_EVERY_MS = 1000;

export interface PaymentResult {
  /** Hex text; empty where only a receipt without it tells of the payment. */
  preimage: string;
  /** The invoice that was paid. */
  invoice: string;
}

/** Where a zap's receipt will show up. */
export interface ReceiptPlace {
  urls: string[];
  filter: Filter;
}

/** The preimage of a payment, empty where the server keeps it to itself; none while it is unpaid. Null when it can't tell. */
async function askServer(verify: string): Promise<string | undefined | null> {
  try {
    const answer = await fetchJson(verify);
    const { settled } = Object(answer);
    if (settled === true) return readText(answer, "preimage") ?? "";
    return settled === false ? undefined : null;
  } catch (error) {
    console.warn("[zaps] the Lightning server can't tell whether it was paid:", error);
    return null;
  }
}

function readPreimage(receipt: NostrEvent, invoice: string): string | undefined {
  const zap = parseZapReceipt(receipt);
  return zap?.invoice === invoice ? (zap.preimage ?? "") : undefined;
}

/** What the kit says when it doesn't reach the wallet, or gets no answer: words for those who write wallets. */
const NO_WALLET_ANSWER = /timeout|failed to (publish|connect)/i;

function explainFailure(error: unknown): never {
  if (!(error instanceof Error && NO_WALLET_ANSWER.test(error.message))) throw error;
  throw new Error(lookupMessage("Try again later or check your connection"), { cause: error });
}

interface PaymentOptions {
  /** Called once the payment is under way. */
  onInvoiceReady?: (() => void) | undefined;
  place?: ReceiptPlace;
}

interface PaymentDeps {
  client: Pick<ClientService, "subscribe" | "query">;
  loadKit: () => Promise<WalletKit>;
  getProvider: () => Pick<WalletProvider, "sendPayment"> | null;
  /** Gives the wallet of last time, which takes a while to connect. */
  restoreWallet: () => Promise<Pick<WalletProvider, "sendPayment"> | null>;
}

export function createPayments({ client, loadKit, getProvider, restoreWallet }: PaymentDeps) {
  /**
   * Calls back when the invoice is paid by other means; returns what ends the watching. Not every server that offers to
   * tell of payments does, so the receipt counts, too.
   */
  function watchPayment(
    { pr, verify }: ZapInvoice,
    { urls, filter }: ReceiptPlace,
    onPaid: (preimage: string) => void,
  ): () => void {
    const timer =
      verify === undefined
        ? undefined
        : setInterval(async () => {
            const preimage = await askServer(verify);
            if (typeof preimage === "string") onPaid(preimage);
          }, VERIFY_EVERY_MS);
    const subscription = client.subscribe(urls, filter, {
      onevent: (receipt) => {
        const preimage = readPreimage(receipt, pr);
        if (preimage !== undefined) onPaid(preimage);
      },
    });
    return () => {
      clearInterval(timer);
      subscription.close();
    };
  }

  /** Shows the invoice until it is paid, or closed: then there is no result. */
  async function showInvoice(
    invoice: ZapInvoice,
    onInvoiceReady?: () => void,
    place?: ReceiptPlace,
    needsOtherWallet = false,
  ): Promise<PaymentResult | null> {
    const kit = await loadKit();
    onInvoiceReady?.();
    return new Promise((resolve) => {
      let stopWatching = () => {};
      const end = (result: PaymentResult | null) => {
        stopWatching();
        resolve(result);
      };
      const { setPaid } = kit.launchPaymentModal({
        invoice: invoice.pr,
        ...(needsOtherWallet && { paymentMethods: "external" }),
        onPaid: ({ preimage }) => end({ preimage, invoice: invoice.pr }),
        onCancelled: () => end(null),
      });
      if (needsOtherWallet) fireAndForget(showInvoiceCode);
      if (place) {
        stopWatching = watchPayment(invoice, place, (preimage) => {
          stopWatching();
          setPaid({ preimage });
        });
      }
    });
  }

  return {
    /** Whether an invoice of earlier has been paid; gives the preimage then. */
    async findPayment(
      { pr, verify }: ZapInvoice,
      { urls, filter }: ReceiptPlace,
    ): Promise<string | undefined> {
      const answer = verify ? await askServer(verify) : null;
      if (answer !== null) return answer;
      const receipts = await client.query(urls, filter);
      return receipts.map((receipt) => readPreimage(receipt, pr)).find((preimage) => preimage !== undefined);
    },

    /** With the connected wallet, else by whatever means the user has. */
    async pay(
      invoice: ZapInvoice,
      { onInvoiceReady, place }: PaymentOptions = {},
    ): Promise<PaymentResult | null> {
      const provider = getProvider() ?? (await restoreWallet());
      if (!provider) return showInvoice(invoice, onInvoiceReady, place);
      try {
        const { preimage } = await provider.sendPayment(invoice.pr);
        onInvoiceReady?.();
        return { preimage, invoice: invoice.pr };
      } catch (error) {
        if (!isRefusal(error)) return explainFailure(error);
        // Another wallet may have enough. Whoever closes the invoice unpaid reads why the own one has not paid.
        const result = await showInvoice(invoice, onInvoiceReady, place, true);
        if (!result) throw error;
        return result;
      }
    },
  };
}
