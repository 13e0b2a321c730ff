/*
 * Tests how a post's language is found and when a translation from it is offered. The browser's
 * detector is mocked: it answers with an empty list unless a test has queued a guess, so that the
 * other tests go by the letter statistics alone. The target language is shared state that tests
 * set themselves and that is cleared after each of them.
 */
import { afterEach, expect, it, vi } from "vitest";
import { browserLanguageDetector } from "../../core/content/translation/browserTranslate.ts";
import { states } from "../../core/state/states.ts";
import { detectLang, getDetectionText, isForeignLanguage } from "./language.ts";

vi.mock("../../core/content/translation/browserTranslate.ts", () => ({
  browserLanguageDetector: { detect: vi.fn(async () => []) },
}));

const GERMAN = "Der Leuchtturm ist heute geschlossen, weil der Wärter krank geworden ist.";
const answer = (detectedLanguage: string, confidence: number) =>
  vi.mocked(browserLanguageDetector!.detect).mockResolvedValueOnce([{ detectedLanguage, confidence }]);

afterEach(() => {
  states.settings.contentTranslationTargetLanguage = null;
});

it.each([
  ["a certain answer", "nl", 0.9, "nl"],
  ["one that is half certain", "nl", 0.5, "de"],
  ["one that says it can't tell", "und", 0.9, "de"],
])("takes %s of the browser only if it is worth it", async (what, language, confidence, expected) => {
  answer(language, confidence);
  // 0.5 has to be exceeded, so the half certain answer is dropped and the letters decide for
  // German. The words added from the table give each row a text of its own, which a memoized
  // answer of another row can't match.
  expect(await detectLang(`${GERMAN} ${what}`)).toBe(expected);
});

it.each([
  ["Ilse Maar", null],
  ["Crêpes this morning", null],
  ["Il fait beau aujourd'hui", "fr"],
  ["Привет", "ru"],
  ["お茶", "ja"],
])("takes %j for %s: one word with a foreign look makes no language", async (text, expected) => {
  expect(await detectLang(text)).toBe(expected);
});

it("guesses nothing from long texts, and reads no names, tags, code or addresses", async () => {
  // 251 times two characters and one more are 503, just past the limit of 500.
  expect(await detectLang(`${"a ".repeat(251)}b`)).toBeNull();
  const html =
    '<p><a class="mention" href="#">@ann</a> <a class="hashtag" href="#">#tea</a> <code>let</code> :teapot: <a href="#">https://a.example</a></p>';
  expect(getDetectionText(html, [{ shortcode: "teapot" }] as never)).toBe("");
});

it("goes by the language that the user reads by now", () => {
  states.settings.contentTranslationTargetLanguage = "en";
  expect(isForeignLanguage("fr")).toBe(true);
  states.settings.contentTranslationTargetLanguage = "fr";
  expect(isForeignLanguage("fr")).toBe(false);
  expect(isForeignLanguage("zh-TW", ["zh-TW"])).toBe(false);
});

it.each([
  ["cy", "en", true],
  ["ta", "en", true],
  ["ca", "es", true],
  ["nb", "no", false],
  ["pt-PT", "pt", false],
  ["zh-CN", "zh-TW", true],
  ["zh-YUE", "en", true],
])("offers to translate %s to readers of %s: %s", (language, target, isOffered) => {
  states.settings.contentTranslationTargetLanguage = target;
  expect(isForeignLanguage(language)).toBe(isOffered);
  // The other way round: the language now counts as known through the list, while the target "ja"
  // matches no row.
  states.settings.contentTranslationTargetLanguage = "ja";
  expect(isForeignLanguage(language, [target])).toBe(isOffered);
});
