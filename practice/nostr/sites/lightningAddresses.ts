import type { Event } from "nostr-tools/core";
import { Answer, type Call, type Routes } from "../../shared/http.ts";
import type { Addresses } from "../addresses.ts";
import type { Ledger } from "../lightning/ledger.ts";
import { isEvent } from "../relays/messages.ts";
import type { PracticeRelay } from "../relays/relay.ts";
import { RECEIPT_KEY } from "../seed/money.ts";
import { people } from "../seed/people.ts";
import { finalizeEvent, getPublicKey, verifyEvent } from "../signing.ts";
import { getTagValue } from "./authorization.ts";

const ZAP_REQUEST = 9734;
const ZAP_RECEIPT = 9735;
const MIN_MILLI_SATS = 1000;
const MAX_MILLI_SATS = 100_000_000;

const fail = (reason: string) => ({ status: "ERROR", reason });

/** A zap request as the sender has signed it, or the reason why it can't be taken. */
function readZapRequest(text: string, amount: number): Event | string {
  try {
    const event: unknown = JSON.parse(text);
    if (!isEvent(event) || event.kind !== ZAP_REQUEST || !verifyEvent(event))
      return "The zap request isn't signed";
    if (event.tags.filter(([name]) => name === "p").length !== 1) return "A zap request names one person";
    const named = getTagValue(event, "amount");
    return named && Number(named) !== amount ? "The zap request names another amount" : event;
  } catch {
    return "The zap request can't be read";
  }
}

/** Turns addresses such as "juno@purse" into bills, and tells the relays when a zap has been paid. */
export function createLightningRoutes(
  addresses: Addresses,
  ledger: Ledger,
  getRelay: (name: string) => PracticeRelay,
): Routes {
  const publishReceipt = (request: Event, invoice: string, preimage: string) => {
    const subject = request.tags.filter(([name = ""]) => ["p", "e", "a", "k"].includes(name));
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
      created_at: Math.floor(Date.now() / 1000),
    };
    const event = finalizeEvent(receipt, RECEIPT_KEY);
    const [, ...urls] = request.tags.find(([name]) => name === "relays") ?? [];
    const names = urls.flatMap((url) => /^wss?:\/\/([\w-]+)\.localhost:/.exec(url)?.[1] ?? []);
    for (const name of new Set(names)) getRelay(name).publish(event);
  };
  const findPerson = ({ params }: Call) => people.find(({ name, zaps }) => name === params.name && zaps);
  const getDescription = (site: string, name: string) =>
    JSON.stringify([
      ["text/plain", `Sats for ${name}`],
      ["text/identifier", `${name}@${addresses.getDomain(site)}`],
    ]);

  return {
    "GET /.well-known/lnurlp/:name"(call) {
      const person = findPerson(call);
      if (!person) return new Answer(404, fail("Nobody of that name has a purse here"));
      return {
        tag: "payRequest",
        callback: `${addresses.getOrigin(call.site)}/pay/${person.name}`,
        minSendable: MIN_MILLI_SATS,
        maxSendable: MAX_MILLI_SATS,
        commentAllowed: 140,
        metadata: getDescription(call.site, person.name),
        allowsNostr: true,
        nostrPubkey: getPublicKey(RECEIPT_KEY),
      };
    },
    "GET /pay/:name"(call) {
      const person = findPerson(call);
      const milliSats = Number(call.query.get("amount"));
      if (!person) return fail("Nobody of that name has a purse here");
      if (!(milliSats >= MIN_MILLI_SATS && milliSats <= MAX_MILLI_SATS))
        return fail("Between 1 and 100,000 sats, please");
      const zapText = call.query.get("nostr");
      const request = zapText ? readZapRequest(zapText, milliSats) : undefined;
      if (typeof request === "string") return fail(request);
      const { invoice, paymentHash } = ledger.bill({
        milliSats,
        description: request?.content || `Sats for ${person.name}`,
        onPaid: (bill) => request && publishReceipt(request, bill.invoice, bill.preimage),
      });
      return {
        status: "OK",
        pr: invoice,
        routes: [],
        verify: `${addresses.getOrigin(call.site)}/verify/${paymentHash}`,
      };
    },
    "GET /verify/:hash"({ params }) {
      const bill = ledger.find(params.hash ?? "");
      if (!bill) return fail("Not found");
      const isSettled = bill.settledAtSeconds !== undefined;
      return {
        status: "OK",
        settled: isSettled,
        preimage: isSettled ? bill.preimage : null,
        pr: bill.invoice,
      };
    },
    /** Somebody pays a bill with another wallet, as a test wants it: the body is the invoice. */
    async "POST /settle"(call) {
      return { preimage: ledger.pay((await call.readBytes()).toString("utf8").trim()).preimage };
    },
  };
}
