import { expect, it } from "vitest";
import { getMessageId, listArguments, parseMessage, writeMessage } from "./messageFormat.ts";

it.each([
  ["Reply scheduled", "-38pse"],
  ["{0}s", "NnRCUm"],
  ["Connected on {0} (<0/>)", "-9E7iR"],
  ["<link><icon/> Collection</link> by <name/>", "H0Vm3h"],
  ["{optionVotesCount, plural, one {# vote} other {# votes}}", "-syLpm"],
  ["{ optionVotesCount,plural,\n one{# vote}\n other{# votes} }", "-syLpm"],
])("gives %j the id that translators know it by", (text, id) => {
  expect(getMessageId(parseMessage(text))).toBe(id);
});

it("writes what it has read", () => {
  const text =
    "{count, plural, =1 {{account} followed you.} other {<0><1>{0}</1> people</0> followed {type, select, reply {a reply} other {it}}.}}";
  const parts = parseMessage(text);
  expect(parts).toEqual([
    [
      "count",
      "plural",
      {
        1: [["account"], " followed you."],
        other: [
          "<0><1>",
          ["0"],
          "</1> people</0> followed ",
          ["type", "select", { reply: ["a reply"], other: ["it"] }],
          ".",
        ],
      },
    ],
  ]);
  expect(writeMessage(parts)).toBe(text);
  expect(listArguments(parts)).toEqual({
    values: new Set(["count", "account", "0", "type"]),
    tags: new Set(["0", "1"]),
  });
});

it.each([
  "{count, plural, one {#}",
  "{count, selectordinal, other {#}}",
  "{when, date}",
  "{n, plural, offset:1 other {#}}",
])("refuses %j", (text) => {
  expect(() => parseMessage(text)).toThrow();
});
