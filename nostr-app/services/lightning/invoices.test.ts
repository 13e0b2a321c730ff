import { bech32 } from "@scure/base";
import { beforeEach, expect, test, vi } from "vitest";
import { getAmountFromInvoice, getInvoiceDetails } from "./invoices.ts";

beforeEach(() => void vi.spyOn(console, "error").mockImplementation(() => {}));

test.each([
  ["lnbc1m1pq", 100_000],
  ["LNBC250U1PQ", 25_000],
  ["lntb20n1pq", 2],
  ["lnbc20000p1pq", 2],
  ["lnbc111pq", 1_100_000_000],
  ["lnbc1pq", 0],
  ["lnbc210000011pq", 0],
])("%s says how much is paid, though the rest of it can't be read", (invoice, sats) => {
  expect(getAmountFromInvoice(invoice)).toBe(sats);
});

test.each([
  [1000, "Soup"],
  [3000, null],
])("of an invoice with %i empty fields one reads: %s", (count, description) => {
  const text = bech32.toWords(new TextEncoder().encode("Soup"));
  const fields = [13, 0, text.length, ...text, ...Array(3 * count).fill(0)];
  const invoice = bech32.encode("lnbc20n", [...Array(7).fill(0), ...fields, ...Array(104).fill(0)], false);
  expect(getInvoiceDetails(invoice)).toEqual({ amount: 2, description });
});
