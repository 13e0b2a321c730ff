import { expect, test, vi } from "vitest";
import { getLanguage, type MessageCatalogue } from "./catalogues.ts";
import { catalogueLoaders } from "./uiLanguages.ts";

test("a client whose texts are slow to come starts in English, and shows them once they are there", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const arabic = Promise.withResolvers<MessageCatalogue>();
  catalogueLoaders.ar = () => arabic.promise;
  localStorage.setItem("language", "ar");
  // It reads the language while it loads.
  const { i18nReady } = await import("./interfaceLanguage.ts");
  await vi.advanceTimersByTimeAsync(10_000);
  await i18nReady;
  expect([getLanguage(), document.documentElement.dir]).toEqual(["en", "ltr"]);

  vi.useRealTimers();
  arabic.resolve({});
  await expect.poll(() => [getLanguage(), document.documentElement.dir]).toEqual(["ar", "rtl"]);
  localStorage.clear();
});
