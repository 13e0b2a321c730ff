/*
 * Pins down how typed operator addresses become origins, how many operators sign by default, and
 * which words a user reads after a failure. Each table row pairs an input with its outcome, and
 * undefined stands for a refused address or for an error that is not told.
 */
import { expect, test } from "vitest";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import {
  getKeyCustodyErrorMessage,
  ZirarazuruvPopupBlockedError,
  ZirarazuruvPopupClosedError,
  ZirarazuruvPubkeyMismatchError,
} from "./custodyErrors.ts";
import { getDefaultThreshold, hostOfUrl, normalizeOperatorUrl } from "./operators.ts";

test.each([
  ["  op.example/path/ ", "https://op.example"],
  ["localhost:8080", "http://localhost:8080"],
  ["Https://Op.example", "https://op.example"],
  ["http://op.example:81/?x", "http://op.example:81"],
  ["http-op.example:8443", undefined],
  ["a b", undefined],
  [" ", undefined],
])("the operator %j is %s", (text, origin) => {
  // Rows without an origin must throw, whatever the message.
  if (origin) expect(normalizeOperatorUrl(text)).toBe(origin);
  else expect(() => normalizeOperatorUrl(text)).toThrow();
});

test("a little more than half of the operators sign", () => {
  // The rule is 7/12 rounded up: 6 operators give 3.5, so 4, and 12 give exactly 7.
  expect([2, 3, 4, 5, 6, 7, 12].map(getDefaultThreshold)).toEqual([2, 2, 3, 3, 4, 5, 7]);
  expect([hostOfUrl("https://op.example:81/x"), hostOfUrl("op")]).toEqual(["op.example:81", "op"]);
});

// An error with an empty message and a thrown value that is no Error both fall back to the general
// text.
test.each([
  [new ZirarazuruvPopupClosedError(), undefined],
  [new ZirarazuruvPopupBlockedError(), "Popup was blocked. Please allow popups for this site and try again."],
  [new ZirarazuruvPubkeyMismatchError(), "This Google account is linked to a different Nostr account"],
  [new Error("Account lookup failed"), "Account lookup failed"],
  [new Error(""), "Something went wrong"],
  ["text", "Something went wrong"],
])("%s is told as %j", (error, message) => {
  expect(getKeyCustodyErrorMessage(error, lookupMessage)).toBe(message);
});
