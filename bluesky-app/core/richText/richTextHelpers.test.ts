import { describe, expect, test } from "vitest";
import type { Facet } from "../wire.ts";
import {
  hydrateRichTextFacets,
  isEmojiOnlyTokens,
  type RichTextToken,
  tokenizeRichText,
  tokensHaveFacetType,
  validateRichTextTokens,
} from "./richTextHelpers.ts";

const facet = (byteStart: number, byteEnd: number, tag = "t"): Facet => ({
  index: { byteStart, byteEnd },
  features: [{ $type: "app.bsky.richtext.facet#tag", tag }],
});
/** The pieces of the text, those under a facet in brackets. */
const cut = (text: string, ...facets: Facet[]) =>
  tokenizeRichText({ text, facets }).map((token) => {
    if (token.type === "facet") return `[${token.text}]`;
    return token.type === "text" ? token.value : token.type;
  });

describe("cutting a text", () => {
  const letters = "abcdefghijklmnopqrst";
  test.each<[string, string, Facet[], string[]]>([
    ["nothing", "", [], []],
    ["no facets", "Hi", [], ["Hi"]],
    ["in any order", letters, [facet(15, 20), facet(0, 5)], ["[abcde]", "fghijklmno", "[pqrst]"]],
    ["overlapping", letters, [facet(3, 8), facet(0, 5)], ["[abcde]", letters.slice(5)]],
    ["past the end", "é!", [facet(0, 2), facet(2, 99)], ["[é]", "[!]"]],
    ["through a character", "é", [facet(0, 1)], ["[\ufffd]", "\ufffd"]],
    ["ending before it starts", letters, [facet(15, 5)], [letters]],
    ["beginning past the end", "ab", [facet(9, 12)], ["ab"]],
    ["empty at the start of another", "ab", [facet(0, 2), facet(0, 0)], ["[ab]"]],
    ["empty", "ab", [facet(1, 1)], ["a", "[]", "b"]],
  ])("%s", (_case, text, facets, pieces) => {
    expect(cut(text, ...facets)).toEqual(pieces);
  });

  test("of two that start together the first listed wins", () => {
    const [token] = tokenizeRichText({ text: "ab", facets: [facet(0, 1, "x"), facet(0, 2, "y")] });
    expect(token).toEqual({ type: "facet", text: "a", facet: facet(0, 1, "x") });
  });
});

test("facets of no length can't become endlessly many pieces", () => {
  const empty = Array.from({ length: 20_000 }, () => facet(1, 1));
  expect(cut("ab", ...empty).length).toBeLessThan(1000);
});

test("only a text of nothing but emoji counts as such", () => {
  const text = (value: string): RichTextToken => ({ type: "text", value });
  const node: RichTextToken = { type: "inline", node: { tag: "img" } };
  expect(isEmojiOnlyTokens([text("🎉"), text("👩‍🚀")])).toBe(true);
  for (const tokens of [[], [text("🎉 🎉")], [text("🎉"), node], [text("🎉".repeat(8))]])
    expect(isEmojiOnlyTokens(tokens)).toBe(false);
});

test("finds facets by the kinds of their features", () => {
  const tokens = tokenizeRichText({ text: "ab", facets: [facet(0, 1)] });
  expect(tokensHaveFacetType(tokens, new Set(["app.bsky.richtext.facet#tag"]))).toBe(true);
  for (const types of [null, new Set<string>(), new Set(["app.bsky.richtext.facet#link"])])
    expect(tokensHaveFacetType(tokens, types)).toBe(false);
});

test.each<[unknown, boolean]>([
  [[], true],
  [
    [
      { type: "text", value: "" },
      { type: "facet", facet: { index: {} } },
      { type: "block", node: { tag: "p" } },
    ],
    true,
  ],
  [{ length: 0 }, false],
  [[null], false],
  [[{ type: "text", value: { strings: [] } }], false],
  [[{ type: "facet", facet: {} }], false],
  [[{ type: "inline", node: { type: "text", value: "x" } }], false],
  [[{ type: "text", value: "fine" }, { type: "script" }], false],
])("%j as a plugin's answer: %s", (answer, isValid) => {
  expect(validateRichTextTokens(answer)).toBe(isValid);
});

test("a plugin may repeat and move a facet, neither change nor invent one", () => {
  const own = tokenizeRichText({ text: "ab", facets: [facet(0, 1, "good")] });
  const changed: RichTextToken = { type: "facet", facet: facet(0, 1, "evil"), text: "click" };
  expect(hydrateRichTextFacets([changed, { type: "text", value: "x" }, changed], own)).toEqual([
    own[0],
    { type: "text", value: "x" },
    own[0],
  ]);
  const invented: RichTextToken = { type: "facet", facet: facet(0, 2), text: "" };
  expect(() => hydrateRichTextFacets([invented], own)).toThrow("facet 0-2 does not match any input facet");
});
