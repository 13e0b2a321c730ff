import { expect, test } from "vitest";
import { includesTyped } from "./typedText.ts";

test.each([
  ["İzmir", "izmir", true],
  ["izmir", "i\u0307zmir", true],
  ["ISPARTA", "ısparta", true],
  ["ısparta", "ISPARTA", true],
  ["sık", "sik", false],
  ["Café", "cafe\u0301", true],
  ["Käse", "kase", false],
  ["Ka\u0308se", "ka", false],
  ["한국", "한국".normalize("NFD"), true],
  ["#ネタバレ", "＃ﾈﾀﾊﾞﾚ", true],
  ["Ａｎａ", "ana", true],
  ["Κώστας", "κώσ", true],
  ["ΚΏΣΤΑΣ", "κώς", true],
  ["O\u2019Brien", "o'b", true],
  ["all that there is", "\u200B", false],
  ["كتابي", "کتابی", true],
  ["Știri și părinți", "ştiri şi părinţi", true],
  ["п\u02BCять п\u2019ять", "п'ять п'ять", true],
])("whether %s is found by %s: %s", (text, typed, isFound) => {
  expect(includesTyped(text, ["other", typed])).toBe(isFound);
});
