import { afterEach, expect, test, vi } from "vitest";
import { getTextLanguage } from "./textLanguage.ts";

afterEach(() => vi.unstubAllGlobals());

test.each([
  [["ja"], "ja"],
  [["zh"], "zh-TW"],
  [["pt-BR"], "pt-BR"],
  [["de", "en"], ""],
  [[], ""],
  [undefined, ""],
])("of a post in %o a reader from Taipei gets the text as %o", (langs, expected) => {
  vi.stubGlobal("navigator", { languages: ["zh-TW", "en-US"] });
  expect(getTextLanguage(langs)).toBe(expected);
});
