import { expect, it } from "vitest";
import { includesTyped, toComparable } from "./typedText.ts";

it.each([
  ["İzmir", "izmir", true],
  ["Isparta", "ısparta", true],
  ["Café", "cafe\u0301", true],
  ["Käse", "kase", false],
  ["Ka\u0308se", "ka", false],
  ["한국", "한국".normalize("NFD"), true],
  ["Ａｎａ ガイド", "ana ｶﾞ", true],
  ["Κώστας", "ΚΏΣ", true],
  ["كتابي", "کتابی", true],
  ["Știri și părinți", "ştiri şi părinţi", true],
  ["п\u02BCять п\u2019ять", "п'ять п'ять", true],
])("whether %s is found by %s: %s", (text, typed, isFound) => {
  expect(includesTyped(text, typed)).toBe(isFound);
});

it("keeps words apart that only a search may take for one", () => {
  expect(toComparable("sık")).not.toBe(toComparable("sik"));
});
