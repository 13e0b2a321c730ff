/*
 * Tests how the client chooses its language when texts fail to come or come late. The module under
 * test starts its work on being loaded, so it is imported inside the tests, after storage and
 * loaders are prepared.
 */
import { afterEach, expect, test, vi } from "vitest";
import { getLanguage, type MessageCatalogue } from "./catalogues.ts";
import { catalogueLoaders } from "./uiLanguages.ts";

afterEach(() => {
  localStorage.clear();
  vi.restoreAllMocks();
});

test("the client starts in English when the texts of its language don't come", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  localStorage.setItem("language", "ar");
  catalogueLoaders.ar = () => Promise.reject(new TypeError("Failed to fetch dynamically imported module"));
  const { i18nReady } = await import("./interfaceLanguage.ts");
  await i18nReady;
  expect([getLanguage(), document.documentElement.dir]).toEqual(["en", "ltr"]);
});

test("of two languages chosen in a row the second one stays, also at the next start", async () => {
  const { changeLanguage } = await import("./interfaceLanguage.ts");
  const arabic = Promise.withResolvers<MessageCatalogue>();
  catalogueLoaders.ar = () => arabic.promise;
  const first = changeLanguage("ar");
  await changeLanguage("de");
  // Arabic arrives when German already shows. It must neither replace German nor be stored as the
  // choice.
  arabic.resolve({});
  await first;
  expect([getLanguage(), localStorage.getItem("language")]).toEqual(["de", "de"]);
});
