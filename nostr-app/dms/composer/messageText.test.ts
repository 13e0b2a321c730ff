/*
 * Pins which text before the cursor asks for suggestions and which codes gain a nostr: prefix. In
 * the table, undefined for kind and query means that findTrigger returned null.
 */
import { expect, test } from "vitest";
import { findTrigger, markReferences } from "./messageText.ts";

test.each([
  ["@an", "mention", "an"],
  ["hello @an", "mention", "an"],
  ["mail@an", undefined, undefined],
  ["こんにちは。@an", "mention", "an"],
  ["今日は＠an", "mention", "an"],
  ["𠀋@an", "mention", "an"],
  ["@an ", undefined, undefined],
  ["say :", "emoji", ""],
  ["say :a:", undefined, undefined],
  ["今日は:wa", "emoji", "wa"],
  ["12:30", undefined, undefined],
  ["@an\u00a0:wa", "emoji", "wa"],
  [":wa @an", "mention", "an"],
])("%s asks for %s", (text, kind, query) => {
  expect(findTrigger(text)?.kind).toBe(kind);
  expect(findTrigger(text)?.query).toBe(query);
});

test("bare codes become references, others stay as they were typed", () => {
  const npub = "npub10elfcs4fr0l0r8af98jlmgdh9c8tcxjvz9qkw038js35mp4dma8qzvjptg";
  // The bare code and the one behind @ gain the prefix, a prefixed one keeps just one, and one
  // glued to x is left. npub1nothing fits the pattern but doesn't decode.
  expect(markReferences(`${npub} @${npub} nostr:${npub} x${npub} npub1nothing`)).toBe(
    `nostr:${npub} @nostr:${npub} nostr:${npub} x${npub} npub1nothing`,
  );
});

test("a Lightning address that begins with a code stays as it was typed", () => {
  const address = "npub10elfcs4fr0l0r8af98jlmgdh9c8tcxjvz9qkw038js35mp4dma8qzvjptg@pay.example";
  expect(markReferences(`Pay to ${address}`)).toBe(`Pay to ${address}`);
});
