import { expect, test } from "vitest";
import { includesTyped } from "../utils.ts";

test.each([
  ["İzmir", "izmir"],
  ["izmir", "İZMİR"],
  ["Isparta", "ısparta"],
  ["ısparta", "ISPARTA"],
  ["IZMIR", "izmir"],
  ["Café", "cafe\u0301"],
  ["phở", "phơ\u0309"],
  ["한국", "한국".normalize("NFD")],
  ["Ａｎａ１", "ana1"],
  ["ガイド", "ｶﾞｲ"],
  ["Κώστας", "ΚΏΣ"],
  ["O\u2019Brien", "o'b"],
  ["\u0643\u062A\u0627\u0628\u064A", "\u06A9\u062A\u0627\u0628\u06CC"],
  ["\u0218tiri", "\u015Etiri"],
  ["м\u02BCяч", "м'яч"],
])("%s is found by %s", (text, typed) => {
  expect(includesTyped(text, typed)).toBe(true);
});

test.each([
  ["Käse", "kase"],
  ["Ka\u0308se", "ka"],
  ["Kase", "kä"],
  ["sık", "sik"],
  ["sik", "sık"],
  ["m²", "m2"],
])("%s is another word than %s", (text, typed) => {
  expect(includesTyped(text, typed)).toBe(false);
});
