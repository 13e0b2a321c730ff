import { expect, it } from "vitest";
import { isSameWord } from "./isSameWord.ts";

it.each([
  ["Tea", "tea", true],
  ["tea", "teas", false],
  ["Café", "cafe", true],
  ["naïve", "naivety", false],
  ["Чай", "чай", true],
])("tells whether %s and %s differ in capitals and accents only", (a, b, isSame) => {
  expect(isSameWord(a, b, () => new Intl.Collator("en", { sensitivity: "base" }))).toBe(isSame);
});
