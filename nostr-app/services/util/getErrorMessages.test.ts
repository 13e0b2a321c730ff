import { expect, test } from "vitest";
import { getErrorMessages } from "./getErrorMessages.ts";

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
  ["nothing", undefined, ["Something went wrong"]],
])("%s speaks", (_, failure, messages) => {
  expect(getErrorMessages(failure)).toEqual(messages);
});
