/*
 * Checks which texts a failure turns into: those of its inner errors first, then its own, then a
 * general sentence.
 */
import { afterEach, expect, test, vi } from "vitest";
import { getErrorMessages } from "./getErrorMessages.ts";

// Each row holds a title, the failure and the texts expected. An empty message counts as none, so
// an AggregateError around a wordless error ends at the general sentence.
test.each([
  [
    "a combined error",
    new AggregateError([new Error("a: full"), new Error("b: no")], "all"),
    ["a: full", "b: no"],
  ],
  [
    "one without inner errors",
    new AggregateError([], "No relays to publish to"),
    ["No relays to publish to"],
  ],
  ["a plain one", new Error("refused"), ["refused"]],
  ["one without words", new AggregateError([new Error()]), ["Something went wrong"]],
  [
    "a full device",
    new DOMException("The transaction exceeded its quota", "QuotaExceededError"),
    ["The storage of this device is full or can't be used"],
  ],
  ["nothing", undefined, ["Something went wrong"]],
])("%s speaks", (_, failure, messages) => {
  expect(getErrorMessages(failure)).toEqual(messages);
});

afterEach(() => void vi.unstubAllGlobals());

test("without a network one sentence stands for all relays", () => {
  vi.stubGlobal("navigator", { onLine: false });
  // Only a combined error is replaced as a whole when offline, so the two inner texts give one
  // sentence.
  const failure = new AggregateError([
    new Error("a: network is offline"),
    new Error("b: network is offline"),
  ]);
  expect(getErrorMessages(failure)).toEqual(["Try again later or check your connection"]);
});
