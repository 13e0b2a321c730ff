/*
 * Checks which language of the list a device's locale leads to.
 */
import { expect, it, vi } from "vitest";
import { stubStorage } from "../../core/storage/testStorage.ts";

it.each([
  ["de-DE", "de"],
  ["ja-JP", "ja"],
  ["pt-BR", "pt"],
  ["zh-Hant-TW", "zh-TW"],
  ["fil-PH", "tl"],
  // Their letters aren't those that the languages are mostly written in.
  ["sr-Latn-RS", "sr"],
  ["pa-Arab-PK", "pa"],
  ["C", "fr"],
])("somebody whose device speaks %s writes in %s", async (locale, language) => {
  stubStorage();
  sessionStorage.setItem("dtflocale", locale);
  vi.stubGlobal("navigator", { languages: [locale, "fr-FR"] });
  // The default is worked out once, while the module loads: the stubs must stand before the
  // import, and a copy loaded earlier must go.
  vi.resetModules();
  expect((await import("./languages.ts")).DEFAULT_LANGUAGE).toBe(language);
});
