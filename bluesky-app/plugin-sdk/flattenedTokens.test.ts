/*
 * Checks how a list of tokens is cut by positions in its joined text, and that uncut facets keep
 * their identity.
 */
import { expect, test } from "vitest";
import type { RichTextToken } from "../core/richText/richTextHelpers.ts";
import { flattenForScan } from "./flattenedTokens.ts";

const text = (value: string): RichTextToken => ({ type: "text", value });
const facet: RichTextToken = {
  type: "facet",
  text: "cd",
  facet: { index: { byteStart: 2, byteEnd: 4 }, features: [] },
};
const inline: RichTextToken = { type: "inline", node: { tag: "span" } };
/**
 * The joined text is "abcdef": "ab" covers 0 to 2, the facet 2 to 4 and "ef" 4 to 6, while the
 * inline token is empty and stands at 4.
 */
const tokens = [text("ab"), facet, inline, text("ef")];

// Each row gives tokens, start, end and the expected cut. From 3 to 4 the facet loses its "c", so
// a plain text "d" is left.
test.each<[RichTextToken[], number, number, RichTextToken[]]>([
  [tokens, 1, 5, [text("b"), facet, inline, text("e")]],
  [tokens, 3, 4, [text("d")]],
  [tokens, 0, 4, [text("ab"), facet]],
  [tokens, 4, 6, [inline, text("ef")]],
  [tokens, 2, 2, []],
  // What stands last belongs to the range that ends there.
  [[text("ab"), inline], 0, 2, [text("ab"), inline]],
  [[text("ab"), inline], 0, 1, [text("a")]],
  [[text("ab"), inline], 2, 2, [inline]],
  [[inline], 0, 0, [inline]],
])("%j from %i to %i", (given, start, end, expected) => {
  const flat = flattenForScan(given);
  expect(flat.tokensFor(start, end)).toEqual(expected);
});

test("a facet that is not cut stays the same token", () => {
  const flat = flattenForScan(tokens);
  // `toBe` compares identity, which an equal copy would not pass.
  expect(flat.tokensFor(0, 4)[1]).toBe(facet);
  expect(flat.text).toBe("abcdef");
  expect(flat.textFor(1, 3)).toBe("bc");
});
