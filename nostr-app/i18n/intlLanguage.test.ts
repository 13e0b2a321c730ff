import { afterEach, expect, test } from "vitest";
import { setLanguage } from "./catalogues.ts";
import { getIntlLanguage } from "./intlLanguage.ts";

afterEach(() => setLanguage("en"));

test.each(["ar", "fa", "th", "de"])("%s has the year and the digits of all other dates", (language) => {
  setLanguage(language);
  const options = { dateStyle: "medium", timeZone: "UTC" } as const;
  expect(new Date(Date.UTC(2026, 11, 26)).toLocaleString(getIntlLanguage(), options)).toContain("2026");
});
