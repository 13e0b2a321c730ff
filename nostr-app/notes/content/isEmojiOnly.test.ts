import { expect, test } from "vitest";
import { parseContent } from "../tokens/parseContent.ts";
import { emojiParser, urlParser } from "../tokens/parsers.ts";
import { isEmojiOnly } from "./isEmojiOnly.ts";

test.for<[text: string, isLarge: boolean]>([
  ["😀😀😀", true],
  ["😀 😀 :cat:", true],
  ["😀😀😀😀", false],
  ["👍🏽👍", true],
  ["👨‍👩‍👧", false],
  ["hi 😀", false],
  ["😀 https://a.example/b", false],
  ["", false],
])("%j is drawn large: %s", ([text, isLarge]) => {
  expect(isEmojiOnly(parseContent(text, [urlParser, emojiParser]))).toBe(isLarge);
});
