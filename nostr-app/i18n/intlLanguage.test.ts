import { afterEach, expect, test } from "vitest";
import { setLanguage } from "./catalogues.ts";
import { formatPercent } from "./formatPercent.ts";
import { getIntlLanguage } from "./intlLanguage.ts";

afterEach(() => setLanguage("en"));

test.each(["ar", "fa", "th", "de"])("%s has the year and the digits of all other dates", (language) => {
  setLanguage(language);
  const options = { dateStyle: "medium", timeZone: "UTC" } as const;
  expect(new Date(Date.UTC(2026, 11, 26)).toLocaleString(getIntlLanguage(), options)).toContain("2026");
});

test.each([
  ["de", "66,7\u00a0%"],
  ["tr", "%66,7"],
  ["zh-TW", "66.7%"],
])("%s writes a share of votes as %s", (language, text) => {
  setLanguage(language);
  expect(formatPercent(2 / 3, 1)).toBe(text);
});
