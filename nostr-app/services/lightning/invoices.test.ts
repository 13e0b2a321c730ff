import { expect, test, vi } from "vitest";
import { getAmountFromInvoice } from "./invoices.ts";

test.each([
  ["lnbc1m1pq", 100_000],
  ["LNBC250U1PQ", 25_000],
  ["lntb20n1pq", 2],
  ["lnbc20000p1pq", 2],
  ["lnbc111pq", 1_100_000_000],
  ["lnbc1pq", 0],
  ["lnbc210000011pq", 0],
])("%s says how much is paid, though the rest of it can't be read", (invoice, sats) => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  expect(getAmountFromInvoice(invoice)).toBe(sats);
});
