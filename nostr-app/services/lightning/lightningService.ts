import type { NostrEvent } from "nostr-tools/core";
import { Zap } from "nostr-tools/kinds";
import { makeZapRequest } from "nostr-tools/nip57";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import type { ClientService } from "../client/clientService.ts";
import { type EventSigner, signEventWith } from "../client/signer.ts";
import { getEventAuthor } from "../events/eventAuthor.ts";
import type { RelayList } from "../events/relayList.ts";
import { cutReason } from "../relays/readReason.ts";
import { dedupeRelayUrls, getDefaultRelayUrls } from "../relays/relayUrls.ts";
import type { DeviceStore } from "../settings/deviceStore.ts";
import { readText } from "../util/readText.ts";
import { fetchJson } from "./fetchJson.ts";
import { readInvoiceTerms } from "./invoices.ts";
import { fetchNewestProfile, type ProfileSource } from "./newestProfile.ts";
import { createPayments, type PaymentResult, type ReceiptPlace } from "./payments.ts";
import { createSupporters } from "./supporters.ts";
import { createUnpaidZaps, EarlierPaymentError, isExpired, type ZapInvoice } from "./unpaidZaps.ts";
import type { WalletKit, WalletProvider } from "./wallet.ts";
import { fetchZapEndpoint, type ZapEndpoint } from "./zapEndpoint.ts";
import { createZapReceiptChecks } from "./zapReceiptChecks.ts";

const MAX_RECEIPT_RELAYS = 4;
const RECIPIENT_RELAYS = 4;
const SENDER_RELAYS = 3;
/** Clocks of servers and devices differ. */
const CLOCK_TOLERANCE_SECONDS = 60;
/** Characters. The device keeps the address with the invoice: an endless one would take the room of all settings. */
const MAX_VERIFY_LENGTH = 2000;
const NO_INVOICE = "Failed to create invoice";

export interface LightningServiceDeps {
  client: ProfileSource &
    Pick<
      ClientService,
      "signer" | "subscribe" | "query" | "fetchEvents" | "fetchRelayList" | "fetchNewestRelayLists"
    >;
  device: DeviceStore;
  loadKit: () => Promise<WalletKit>;
  restoreWallet: () => Promise<Pick<WalletProvider, "sendPayment"> | null>;
}

/** A zap as the user wants it. */
interface ZapOrder {
  sender: string | null | undefined;
  /** Of the account that was current at the press, whoever is by now. */
  signer: EventSigner;
  recipient: string;
  event: NostrEvent | undefined;
  milliSats: number;
  comment: string;
  /** Where the recipient looks for news. */
  recipientUrls: string[];
  senderRelays: Pick<RelayList, "write">;
}

/** Whatever keeps a server from answering, the user only learns that there is no invoice. */
async function askForInvoice(
  callback: string,
  parameters: [name: string, value: string][],
): Promise<unknown> {
  try {
    const url = new URL(callback);
    for (const [name, value] of parameters) url.searchParams.append(name, value);
    return await fetchJson(url, { takesFailures: true });
  } catch (error) {
    throw new Error(NO_INVOICE, { cause: error });
  }
}

export type LightningService = ReturnType<typeof createLightningService>;

/** All payments of this client. */
export function createLightningService({ client, device, ...walletDeps }: LightningServiceDeps) {
  const unpaidZaps = createUnpaidZaps(device);
  const { validateZapReceipt } = createZapReceiptChecks(client);
  const payments = createPayments({ client, ...walletDeps, getProvider: () => service.provider });

  async function fetchInvoice({ callback, lnurl }: ZapEndpoint, order: ZapOrder): Promise<ZapInvoice> {
    const { sender, signer, recipient, event, milliSats, comment, recipientUrls, senderRelays } = order;
    const relays = dedupeRelayUrls(
      recipientUrls,
      senderRelays.write.slice(0, SENDER_RELAYS),
      getDefaultRelayUrls(),
    );
    const terms = { amount: milliSats, relays, comment };
    const draft = event
      ? makeZapRequest({ ...terms, event: { ...event, pubkey: recipient } })
      : makeZapRequest({ ...terms, pubkey: recipient });
    const request = await signEventWith(signer, draft);
    // An extension or remote signer may work for somebody else by now.
    if (sender && request.pubkey !== sender) {
      throw new Error(lookupMessage("Your signer works for another account now. Nothing was published."));
    }

    const answer = await askForInvoice(callback, [
      ["amount", String(milliSats)],
      ["nostr", JSON.stringify(request)],
      ["lnurl", lnurl],
    ]);
    if (Object(answer).error === true) throw new Error(cutReason(readText(answer, "message") || NO_INVOICE));
    const pr = readText(answer, "pr");
    if (!pr) throw new Error(cutReason(readText(answer, "reason") || NO_INVOICE));
    const verify = readText(answer, "verify");
    return { pr, verify: verify && verify.length <= MAX_VERIFY_LENGTH ? verify : undefined };
  }

  /** A wallet pays whatever an invoice says, so that must be what the user said. */
  function checkAmount({ pr }: ZapInvoice, milliSats: number): void {
    let asked: number | undefined;
    try {
      asked = readInvoiceTerms(pr).milliSats;
    } catch (error) {
      console.error("[zaps] the Lightning server gave no valid invoice:", error);
    }
    if (asked !== milliSats) throw new Error(NO_INVOICE);
  }

  function findReceiptPlace({ recipient, event, senderRelays }: ZapOrder, since: number): ReceiptPlace {
    return {
      urls: dedupeRelayUrls(MAX_RECEIPT_RELAYS, senderRelays.write, getDefaultRelayUrls()),
      filter: {
        kinds: [Zap],
        "#p": [recipient],
        since: since - CLOCK_TOLERANCE_SECONDS,
        ...(event && { "#e": [event.id] }),
      },
    };
  }

  const service = {
    /** The connected wallet. */
    provider: null as Pick<WalletProvider, "sendPayment"> | null,

    /**
     * Sends satoshis to somebody, or to the author of an event. Gives null when the user closes the invoice unpaid.
     * `onInvoiceReady` is called once the payment is under way. The same zap tried again is paid once. Where that can't be
     * made sure of it fails with an `EarlierPaymentError`, unless the user `isSure`.
     */
    async zap(
      sender: string | null | undefined,
      target: string | NostrEvent,
      sats: number,
      comment: string,
      onInvoiceReady?: () => void,
      isSure = false,
    ): Promise<PaymentResult | null> {
      const { signer } = client;
      if (!signer) throw new Error("You need to be logged in to zap");
      const event = typeof target === "string" ? undefined : target;
      const recipient = typeof target === "string" ? target : getEventAuthor(target);
      const milliSats = sats * 1000;
      const [profile, recipientRelayLists, senderRelays] = await Promise.all([
        fetchNewestProfile(client, recipient),
        client.fetchNewestRelayLists([recipient]),
        sender ? client.fetchRelayList(sender) : { write: getDefaultRelayUrls() },
      ]);
      if (!profile) throw new Error("Recipient not found");
      const recipientUrls = recipientRelayLists.flatMap(({ read }) => read.slice(0, RECIPIENT_RELAYS));
      const order = { sender, signer, recipient, event, milliSats, comment, recipientUrls, senderRelays };

      const zapKey = JSON.stringify([sender, recipient, event?.id, milliSats, comment]);
      /** Of all zaps for the same. */
      const keyStart = JSON.stringify([sender, recipient, event?.id]).slice(0, -1);
      async function findPayment(invoice: ZapInvoice): Promise<PaymentResult | null> {
        const place = findReceiptPlace(order, readInvoiceTerms(invoice.pr).createdAt);
        const preimage = await payments.findPayment(invoice, place);
        if (preimage === undefined) return null;
        unpaidZaps.forget(zapKey);
        onInvoiceReady?.();
        return { preimage, invoice: invoice.pr };
      }

      let invoice = unpaidZaps.find(zapKey);
      if (invoice) {
        const payment = await findPayment(invoice);
        if (payment) return payment;
      }
      // Whoever has moved to another wallet since would not get what the old one's invoice asks for.
      const address = profile.lightningAddress;
      const isFromOldWallet = invoice?.address !== undefined && invoice.address !== address;
      if (!invoice || isExpired(invoice) || isFromOldWallet) {
        if (!isSure && unpaidZaps.isAnySent(keyStart)) throw new EarlierPaymentError();
        const endpoint = await fetchZapEndpoint(profile);
        if (!endpoint) throw new Error("Recipient's lightning address is invalid");
        invoice = { ...(await fetchInvoice(endpoint, order)), address };
        checkAmount(invoice, milliSats);
        if (isSure) unpaidZaps.forgetSent(keyStart);
        unpaidZaps.keep(zapKey, invoice);
      }
      const place = findReceiptPlace(order, Math.floor(Date.now() / 1000));
      try {
        const result = await payments.pay(invoice, { onInvoiceReady, place });
        if (result) unpaidZaps.forget(zapKey);
        // A page sleeps while another app pays, and hears nothing of it.
        return result ?? (await findPayment(invoice).catch(() => null));
      } catch (error) {
        // Only the wallet's answer may have got lost.
        const payment = await findPayment(invoice).catch(() => null);
        if (payment) return payment;
        throw error;
      }
    },

    /** Gives null when the user closes the invoice unpaid. */
    payInvoice: (invoice: string, onInvoiceReady?: () => void): Promise<PaymentResult | null> =>
      payments.pay({ pr: invoice }, { onInvoiceReady }),

    validateZapReceipt,
    ...createSupporters(client, validateZapReceipt),
  };
  return service;
}
