import { expect, it } from "vitest";
import { findLatinKey } from "./latinKeys.ts";

it.each<[name: string, key: string, code: string, latin: string | undefined, language?: string]>([
  ["a Ukrainian letter", "о", "KeyJ", "j"],
  ["a Greek letter", "ξ", "KeyJ", "j"],
  ["a Persian digit", "۲", "Digit2", "2"],
  ["a letter in the place of a bracket", "х", "BracketLeft", "["],
  ["the full stop in the place of the slash", ".", "Slash", "/"],
  ["the full stop of a Turkish keyboard", ".", "Slash", undefined, "tr"],
  ["a Persian question mark", "؟", "Slash", "?"],
  ["the letter in the place of the full stop", "ю", "Period", "."],
  ["a letter that Germans have elsewhere", "y", "KeyZ", undefined],
  ["an accented letter", "é", "Digit2", undefined],
  ["a sign", "-", "Slash", undefined],
  ["a key with a name", "Enter", "Enter", undefined],
])("%s", (_, key, code, latin, language = "uk") => {
  expect(findLatinKey({ key, code, shiftKey: false } as KeyboardEvent, ["en", language])).toBe(latin);
});
