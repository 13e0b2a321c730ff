import { afterEach, expect, it, onTestFinished } from "vitest";
import { page } from "vitest/browser";
import { catalogFiles } from "../../locales/catalogs.ts";
import { initLang } from "../i18n/activateLang.ts";
import { getInterfaceLanguage } from "../i18n/catalogRuntime.ts";
import { clearPage, draw } from "../kit/testPage.tsx";
import { LangSelector } from "./LangSelector.tsx";

afterEach(clearPage);

it("a language that is chosen outlives a reload although the address names another", async () => {
  const before = location.href;
  onTestFinished(() => history.replaceState(null, "", before));
  history.replaceState(null, "", "?lang=ja-JP&more=1#/settings");
  catalogFiles["de-DE"] = "data:text/javascript,export const messages = {};";
  await initLang();
  draw(<LangSelector />);
  await page.getByRole("combobox").selectOptions("de-DE");
  expect(location.search + location.hash).toBe("?more=1#/settings");
  await initLang();
  expect(getInterfaceLanguage()).toBe("de-DE");
});
