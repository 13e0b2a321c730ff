/*
 * Checks the plain rules behind the interface language: which one a browser's tag leads to, how
 * dates look in it and which way it is read.
 */
import { expect, test } from "vitest";
import { formatDate } from "./dateFormats.ts";
import { isRtlLanguage } from "./isRtlLanguage.ts";
import { convertDetectedLanguage } from "./uiLanguages.ts";

// Regions and scripts lead to the nearest language there is, and "kok-IN" must not pass for Korean
// "ko".
test.each([
  ["zh-SG", "zh"],
  ["zh-HK", "zh-TW"],
  ["zh-TW", "zh-TW"],
  ["zh-Hans-CN", "zh"],
  ["pt", "pt-BR"],
  ["pt-AO", "pt-PT"],
  ["en-GB", "en"],
  ["fr-CA", "fr"],
  ["nl", "en"],
  ["kok-IN", "en"],
  ["de-DE@euro", "de"],
  ["", "en"],
])("a browser that speaks %s gets %s", (tag, language) => {
  expect(convertDetectedLanguage(tag)).toBe(language);
});

test.each([
  ["ja", "2024年03月05日", "03月05日"],
  ["de", "05.03.2024", "05.03"],
  ["fa", "2024/03/05", "03/05"],
  ["fr", "05/03/2024", "05/03"],
  ["ko", "2024년 03월 05일", "03월 05일"],
  ["en", "Mar 5, 2024", "Mar 5"],
  ["nl", "Mar 5, 2024", "Mar 5"],
])("dates in %s", (language, date, short) => {
  // Months count from 0, so this is noon on 5 March in local time.
  const day = new Date(2024, 2, 5, 12);
  expect(formatDate("date", day, language)).toBe(date);
  expect(formatDate("date_short", day.getTime(), language)).toBe(short);
});

test("Arabic and Persian are read from right to left, in every country", () => {
  expect(["ar", "ar-EG", "fa-IR", "he", "en", ""].filter(isRtlLanguage)).toEqual(["ar", "ar-EG", "fa-IR"]);
});
