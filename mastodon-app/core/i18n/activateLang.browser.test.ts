/*
 * Switches languages with small catalogs served as `data:` modules, and checks the text, the
 * page's language and its direction. The catalog list, the stored choice and the active language
 * outlast a test, so each one starts with cleared storage, three fresh catalogs and English.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { catalogFiles } from "../../locales/catalogs.ts";
import { activateLang, initLang } from "./activateLang.ts";
import { catalogRuntime } from "./catalogRuntime.ts";
import { LISTED_LOCALES } from "./locales.ts";
import { t } from "./t.ts";

const page = document.documentElement;

/** A catalog in which the word "Search" is its language's code. */
function serveCatalog(code: string, delayMs = 0): void {
  // The wait at the top level of the module holds back its import, which imitates a slow catalog.
  const source = `await new Promise((done) => setTimeout(done, ${delayMs}));
    export const messages = { A1taO8: ["${code}"] };`;
  catalogFiles[code] = `data:text/javascript,${encodeURIComponent(source)}`;
}

beforeEach(async () => {
  localStorage.clear();
  for (const code of ["de-DE", "fa-IR", "ja-JP"]) serveCatalog(code);
  await activateLang();
});

it("shows the texts of a language, and turns the page to its direction", async () => {
  await activateLang("fa-IR");
  expect([t("Search"), page.lang, page.dir]).toEqual(["fa-IR", "fa-IR", "rtl"]);
  await activateLang("de-DE");
  expect([t("Search"), page.lang, page.dir]).toEqual(["de-DE", "de-DE", "ltr"]);
});

// The first code has no catalog, the second would be found only as an inherited property, and the
// third has a file that throws while it loads.
it.each(["xx-XX", "constructor", "fr-FR"])("goes back to English when %s can't be had", async (code) => {
  await activateLang("de-DE");
  catalogFiles["fr-FR"] = "data:text/javascript,throw new Error('Half a file')";
  await activateLang(code);
  expect([t("Search"), page.lang]).toEqual(["Search", "en"]);
});

it("ends with the newest choice, whichever catalog comes last", async () => {
  // The delay is part of the source and so of the address; with an unchanged address the browser
  // would reuse the module it has already loaded.
  serveCatalog("de-DE", 60);
  await Promise.all([activateLang("de-DE"), activateLang("ja-JP")]);
  expect(t("Search")).toBe("ja-JP");
});

it("starts with the address's language, then the chosen one, then the browser's, if they are offered", async () => {
  const start = async (query: string, stored: string, browser: string) => {
    // An empty address would keep the present query, so the bare path is given to remove it.
    history.replaceState(null, "", query || location.pathname);
    localStorage.lang = stored;
    vi.spyOn(navigator, "language", "get").mockReturnValue(browser);
    await initLang();
    return catalogRuntime.locale;
  };
  const address = location.href;
  expect(await start("?lang=ja-JP", "de-DE", "fa-IR")).toBe("ja-JP");
  // A language from the address holds for this page only and leaves the stored choice alone.
  expect(localStorage.lang).toBe("de-DE");
  expect(await start("?lang=ar-SA", "de-DE", "fa-IR")).toBe("de-DE");
  expect(await start("", "pseudo-LOCALE", "fa-IR")).toBe("fa-IR");
  // Codes must match as a whole: "de" doesn't stand for "de-DE".
  expect(await start("", "", "de")).toBe("en");
  history.replaceState(null, "", address);
  expect(LISTED_LOCALES).toHaveLength(23);
});
