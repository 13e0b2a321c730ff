/*
 * Checks the names found for codes, with and without a requested language, down to the fallback
 * and the empty string.
 */
import { afterEach, expect, it } from "vitest";
import { catalogRuntime } from "./catalogRuntime.ts";
import { languageName } from "./languageName.ts";

afterEach(() => catalogRuntime.activate("en"));

it.each([
  ["de", "German"],
  [{ code: "de", locale: "de" }, "Deutsch"],
  [{ code: "iw", fallback: "Hebrew" }, "Hebrew"],
  ["ber-Latn", "Tamazight (Latin)"],
  ["btx", "Cakap Karo"],
  ["zh_HANT", "Traditional Chinese"],
  [{ code: "zh_HANT", locale: "zh_HANT" }, "繁體中文"],
  ["xx-nobody", ""],
  [{ code: "not a code", fallback: "Unknown" }, "Unknown"],
  [{ code: "de", locale: "not a locale" }, ""],
  ["", ""],
])("names %j", (request, name) => expect(languageName(request)).toBe(name));

it("follows the language of the interface", () => {
  expect(languageName("de")).toBe("German");
  // Names are kept per interface language, so "German", found under "en" a line earlier, isn't
  // taken for "fr-FR" and the code is looked up anew.
  catalogRuntime.loadAndActivate({ locale: "fr-FR", messages: {} });
  expect(languageName("de")).toBe("allemand");
});
