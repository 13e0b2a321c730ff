/*
 * Pins down how a typed word is cleaned and how the time left is worded, at the edges where either
 * changes.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { formatExpiration, sanitizeMutedWordValue } from "./text.ts";

// Outer blanks go before the sign, and just one sign goes: "# birds" keeps its inner blank,
// "##birds" its second sign.
test.each([
  ["  #birds ", "birds"],
  ["##birds", "#birds"],
  ["# birds", " birds"],
  ["mat\u200Btr\u00ADess", "mattress"],
  ["＃ネタバレ", "ネタバレ"],
  ["#", ""],
  ["\u200B\u200D", ""],
])("the word %j is muted as %j", (typed, value) => {
  expect(sanitizeMutedWordValue(typed)).toBe(value);
});

const HOUR_MS = 3_600_000;
// The clock stands still, so no time passes between making a date and wording it.
beforeEach(() => vi.useFakeTimers({ now: Date.UTC(2026, 0, 1) }));
afterEach(() => vi.useRealTimers());

// Parts round up, and days begin beyond 24 hours: one millisecond more already reads as 2 days.
test.each([
  [-1, "Expired"],
  [HOUR_MS / 2, "Expires in 1 hour"],
  [24 * HOUR_MS, "Expires in 24 hours"],
  [24 * HOUR_MS + 1, "Expires in 2 days"],
  [7 * 24 * HOUR_MS, "Expires in 7 days"],
])("%i ms ahead read as %j", (ms, text) => {
  expect(formatExpiration(new Date(Date.now() + ms).toISOString())).toBe(text);
});
