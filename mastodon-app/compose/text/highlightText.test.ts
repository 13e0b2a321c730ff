/*
 * Compares the marked-up text with a short bracket form, so that each row of the table reads as
 * input and outcome. The character count lives in shared state, not in the text, and is set before
 * the call.
 */
import { beforeEach, expect, test } from "vitest";
import { states } from "../../core/state/states.ts";
import { highlightText } from "./highlightText.ts";

beforeEach(() => {
  states.composerCharacterCount = 0;
});

/** "[url:…]" in place of the elements */
const mark = (text: string, maxCharacters?: number) =>
  highlightText(text, { maxCharacters }).replace(
    /<mark class="compose-highlight-([\w-]+)">(.*?)<\/mark>/gs,
    "[$1|$2]",
  );

test.each([
  ["@ann, @bob@far.example.", "[mention|@ann], [mention|@bob@far.example]."],
  ["#low.tide #2026 #", "[hashtag|#low.tide] [hashtag|#2026] #"],
  ["#हिन्दी, #می‌خواهم! #東京・大阪", "[hashtag|#हिन्दी], [hashtag|#می‌خواهم]! [hashtag|#東京・大阪]"],
  [":teapot: :a: x:teapot:", "[emoji-shortcode|:teapot:] :a: x:teapot:"],
  ['"https://a.example/b?c=1&d=2"', "&quot;[url|https://a.example/b?c=1&amp;d=2]&quot;"],
  ["https://a.example/@ann/1#top", "[url|https://a.example/@ann/1#top]"],
  ["見てhttps://a.example/b。", "見て[url|https://a.example/b]。"],
  ["<b>@ann</b>", "&lt;b&gt;[mention|@ann]&lt;/b&gt;"],
  ["mail@ann.example a/#b", "mail@ann.example a/#b"],
])("%s", (text, expected) => {
  expect(mark(text)).toBe(expected);
});

test("a text that is too long shows what is too much and nothing else", () => {
  states.composerCharacterCount = 8;
  expect(mark("@ann & me", 5)).toBe("@ann [exceeded|&amp; me]");
});
