/*
 * Pins the length that a post is counted with, one text per row: an address is 23 whatever its
 * real length, a mention loses its server, and an emoji built of several code points is one.
 */
import { expect, test } from "vitest";
import { countPost } from "./countText.ts";

const count = (status: string, spoilerText = "") => countPost({ status, spoilerText });

// Sums keep the parts apart: 4 + 23 + 1 is "See " with its space, the address, and the full stop
// that stays outside it.
test.each([
  ["nothing", "", 0],
  ["a family and a flag", "👨‍👩‍👧‍👦🇳🇴", 2],
  ["a long address", `https://example.com/${"a".repeat(200)}`, 23],
  ["a short address in a sentence", "See http://a.example/b.", 4 + 23 + 1],
  ["an address with brackets", "(https://a.example/wiki/Tide_(sea))", 1 + 23 + 1],
  ["an address with a question and a port", "https://a.example:8080/?q=1&b=2#x", 23],
  ["an address in another script", "https://bücher.example/ über", 23 + 5],
  ["an address behind a letter", "xhttps://a.example", 18],
  ["an address in a Japanese sentence", "見てhttps://a.example/b。", 2 + 23 + 1],
  ["an address right before a Japanese word", "https://a.exampleです", 23 + 2],
  ["an address before an Arabic question mark", "https://a.example/b؟", 23 + 1],
  ["somebody of another server", "@clara@far.example hi", 6 + 3],
  ["two of them", "@clara@far.example @kenji@far.example", 6 + 1 + 6],
  ["a mention behind a letter", "x@clara@far.example", 19],
  ["an address that names somebody", "https://far.example/@clara@near.example", 23],
])("%s counts %s as %i", (_name, text, expected) => {
  expect(count(text)).toBe(expected);
});

test("a content warning counts as it is written", () => {
  // The warning isn't normalized, so its address counts all of its 17 characters, not 23.
  expect(count("hi", "https://a.example")).toBe(2 + 17);
});
