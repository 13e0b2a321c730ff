import { createHash, randomBytes } from "node:crypto";
import { secp256k1 } from "@noble/curves/secp256k1.js";
import { bech32 } from "@scure/base";
import { createKey } from "../signing.ts";

const NODE_KEY = createKey("lightning node");

/** Numbers that stand for the kinds of fields in an invoice. */
const FIELDS = { paymentHash: 1, features: 5, expiry: 6, description: 13, paymentSecret: 16 };
/** Payment secrets are understood and required. */
const FEATURES = [16, 8, 0];

export interface InvoiceContent {
  milliSats: number;
  description: string;
  paymentHash: string;
  createdAtSeconds: number;
  expirySeconds?: number;
}

function toWords(value: number, count: number): number[] {
  return Array.from({ length: count }, (_, index) => Math.floor(value / 32 ** (count - 1 - index)) % 32);
}

function createField(kind: number, content: Uint8Array | number[]): number[] {
  const words = content instanceof Uint8Array ? bech32.toWords(content) : content;
  return [kind, ...toWords(words.length, 2), ...words];
}

/** Whole bytes of a list of words; the last one is filled up with zeros. */
function toBytes(words: number[]): Uint8Array {
  const bits = words.map((word) => word.toString(2).padStart(5, "0")).join("");
  const bytes = bits.match(/.{1,8}/g) ?? [];
  return Uint8Array.from(bytes, (byte) => Number.parseInt(byte.padEnd(8, "0"), 2));
}

/** Writes a Lightning invoice as real nodes do, signed by a node that has no money. */
export function createInvoice(content: InvoiceContent): string {
  const { milliSats, description, paymentHash, createdAtSeconds, expirySeconds = 3600 } = content;
  // A tenth of a satoshi is one "n", a ten-thousandth one "p".
  const amount = milliSats % 100 === 0 ? `${milliSats / 100}n` : `${milliSats * 10}p`;
  const prefix = `lnbc${amount}`;
  const words = [
    ...toWords(createdAtSeconds, 7),
    ...createField(FIELDS.paymentHash, Buffer.from(paymentHash, "hex")),
    ...createField(FIELDS.paymentSecret, randomBytes(32)),
    ...createField(FIELDS.description, new TextEncoder().encode(description.slice(0, 200))),
    ...createField(FIELDS.expiry, toWords(expirySeconds, 4)),
    ...createField(FIELDS.features, FEATURES),
  ];
  const digest = createHash("sha256").update(prefix).update(toBytes(words)).digest();
  const signed = secp256k1.sign(digest, NODE_KEY, { prehash: false, format: "recovered" });
  const signature = Uint8Array.from([...signed.slice(1), signed[0] ?? 0]);
  return bech32.encode(prefix, [...words, ...bech32.toWords(signature)], false);
}
