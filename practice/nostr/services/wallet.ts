/*
 * Plays the wallet side of a wallet connection: clients send encrypted requests over a relay, and
 * the wallet acts on a purse and the shared ledger. Connecting must come first, as it opens the
 * purse and returns the address with the client's secret. A request is matched to its purse by the
 * pubkey it was signed with, carried out, and answered with a result or an error code. Balances
 * and transactions are kept in memory, in thousandths of a satoshi.
 */
import { type Bill, type Ledger, PaymentError } from "../lightning/ledger.ts";
import type { PracticeRelay } from "../relays/relay.ts";
import { createKey, finalizeEvent, getPublicKey } from "../signing.ts";
import { EncryptedPeer, type Request } from "./encryptedPeer.ts";

const INFO = 13194;
const REQUEST = 23194;
const RESPONSE = 23195;
const METHODS = [
  "get_info",
  "get_balance",
  "pay_invoice",
  "make_invoice",
  "lookup_invoice",
  "list_transactions",
];
/**
 * 250,000 satoshis.
 */
const START_MILLI_SATS = 250_000_000;
/** Whose wallet refuses to pay. */
const PENNILESS = "ferry";

/**
 * Its code reaches the client in the answer, unlike that of other errors.
 */
class WalletError extends Error {
  readonly code: string;
  constructor(code: string, message: string) {
    super(message);
    this.code = code;
  }
}

/**
 * Belongs to one connection and is looked up by the pubkey of that connection's secret.
 */
interface Purse {
  name: string;
  milliSats: number;
  transactions: Record<string, unknown>[];
}

/**
 * The preimage proves a payment, so it is included only once the bill is settled; until then the
 * state is "pending".
 */
function describe(bill: Bill, type: "incoming" | "outgoing"): Record<string, unknown> {
  const isSettled = bill.settledAtSeconds !== undefined;
  return {
    type,
    state: isSettled ? "settled" : "pending",
    invoice: bill.invoice,
    description: bill.description,
    payment_hash: bill.paymentHash,
    amount: bill.milliSats,
    fees_paid: 0,
    created_at: bill.createdAtSeconds,
    expires_at: bill.expiresAtSeconds,
    ...(isSettled ? { preimage: bill.preimage, settled_at: bill.settledAtSeconds } : {}),
  };
}

/** A wallet at the other end of a wallet connection. It holds no real money, and pays the bills of this network. */
export class Wallet {
  readonly #ledger: Ledger;
  readonly #relayUrl: string;
  /**
   * Has to stand before #peer, whose initializer reads it.
   */
  readonly #key = createKey("wallet");
  readonly #peer = new EncryptedPeer(this.#key);
  readonly #purses = new Map<string, Purse>();

  constructor(ledger: Ledger, relay: PracticeRelay, relayUrl: string) {
    this.#ledger = ledger;
    this.#relayUrl = relayUrl;
    const template = { kind: INFO, content: METHODS.join(" "), created_at: Math.floor(Date.now() / 1000) };
    // Puts the list of methods and encryptions on the relay, where clients look before they send a
    // request.
    relay.seed([finalizeEvent({ ...template, tags: [["encryption", "nip44_v2 nip04"]] }, this.#key)]);
    this.#peer.serve(relay, REQUEST, (request) => this.#handle(request));
  }

  /** Opens somebody's purse to whoever holds the returned address. */
  connect(name: string, address?: string): string {
    // The key is made from the name, and the check below leaves an existing purse alone, so
    // connecting again keeps its balance and history.
    const secret = createKey(`wallet connection of ${name}`);
    const pubkey = getPublicKey(secret);
    if (!this.#purses.has(pubkey)) {
      const milliSats = name === PENNILESS ? 0 : START_MILLI_SATS;
      this.#purses.set(pubkey, { name, milliSats, transactions: [] });
    }
    const query = new URLSearchParams({
      relay: this.#relayUrl,
      secret: Buffer.from(secret).toString("hex"),
      ...(address ? { lud16: address } : {}),
    });
    return `nostr+walletconnect://${this.#peer.pubkey}?${query}`;
  }

  #carryOut(purse: Purse, method: string, params: Record<string, unknown>): Record<string, unknown> {
    switch (method) {
      case "get_info":
        return {
          alias: "Practice purse",
          color: "#e8930c",
          network: "mainnet",
          methods: METHODS,
          notifications: [],
        };
      case "get_balance":
        return { balance: purse.milliSats };
      case "pay_invoice":
        return this.#pay(purse, String(params.invoice));
      case "make_invoice": {
        const bill = this.#ledger.bill({
          milliSats: Number(params.amount),
          description: String(params.description ?? ""),
          // Runs when the ledger reports the bill as paid, perhaps long after the answer went out;
          // the closure remembers which purse to credit. Newest transactions go in front.
          onPaid: (paid) => {
            purse.milliSats += paid.milliSats;
            purse.transactions.unshift(describe(paid, "incoming"));
          },
        });
        return describe(bill, "incoming");
      }
      case "lookup_invoice": {
        // The invoice is preferred, and the payment hash serves when none is given.
        const bill = this.#ledger.find(String(params.invoice ?? params.payment_hash));
        if (!bill) throw new WalletError("NOT_FOUND", "No such invoice");
        return describe(bill, "incoming");
      }
      case "list_transactions":
        // As the newest stand first, a limit of 5 gives the latest five; without a limit there are
        // at most 20.
        return { transactions: purse.transactions.slice(0, Number(params.limit ?? 20)) };
      default:
        throw new WalletError("NOT_IMPLEMENTED", `This wallet can't do ${method}`);
    }
  }

  #pay(purse: Purse, invoice: string): Record<string, unknown> {
    const bill = this.#ledger.find(invoice);
    // Checked before the ledger is touched: a purse with 0 can't pay a bill of 1000, while a bill
    // equal to the balance passes. An unknown invoice skips this and is left to the ledger's
    // pay().
    if (bill && bill.milliSats > purse.milliSats) {
      throw new WalletError("INSUFFICIENT_BALANCE", "There is not enough in this purse");
    }
    const { preimage, milliSats } = this.#ledger.pay(invoice);
    // Taken off only after the ledger has paid, so a payment that throws leaves the purse as it
    // was.
    purse.milliSats -= milliSats;
    if (bill) purse.transactions.unshift(describe(bill, "outgoing"));
    return { preimage, fees_paid: 0 };
  }

  #handle(request: Request): void {
    const { method, params } = JSON.parse(request.text);
    // The "e" tag names the request, so that a client with several open can match each answer.
    const answer = (body: Record<string, unknown>) =>
      request.answer(RESPONSE, JSON.stringify({ result_type: method, ...body }), [["e", request.event.id]]);
    try {
      const purse = this.#purses.get(request.clientPubkey);
      if (!purse) throw new WalletError("UNAUTHORIZED", "This connection is not known here");
      // Methods such as get_balance may come without params, hence the empty object.
      answer({ error: null, result: this.#carryOut(purse, String(method), params ?? {}) });
    } catch (error) {
      // Only errors of the wallet or the ledger's payments become answers. Others go up to
      // EncryptedPeer, which logs them and sends nothing.
      if (!(error instanceof WalletError) && !(error instanceof PaymentError)) throw error;
      const code = error instanceof WalletError ? error.code : "PAYMENT_FAILED";
      answer({ error: { code, message: error.message }, result: null });
    }
  }

  stop(): void {
    this.#peer.stop();
  }
}
