import { afterEach, expect, test, vi } from "vitest";
import { TRANSLATOR_URL } from "../../core/config.ts";
import { openTranslator } from "./translator.ts";

function openOn(userAgent: string, languages: string[]) {
  const location = { href: "" };
  const open = vi.fn();
  vi.stubGlobal("window", { open, location });
  vi.stubGlobal("navigator", { userAgent, languages, language: languages[0] });
  openTranslator("Nebel & Tau;");
  return { opened: open.mock.calls[0]?.[0], href: location.href };
}

afterEach(() => vi.unstubAllGlobals());

test("a text goes to the device's translator where there is one, else to the web", () => {
  const onWeb = (language: string) => `${TRANSLATOR_URL}?sl=auto&tl=${language}&text=Nebel%20%26%20Tau%3B`;
  expect(openOn("X11; Linux Chrome/140", ["pt-BR"])).toEqual({ opened: onWeb("pt"), href: "" });
  expect(openOn("Android 15; Firefox/140", [])).toEqual({ opened: onWeb("en"), href: "" });
  const { opened, href } = openOn("Android 15; Chrome/140", ["de-DE"]);
  expect(opened).toBeUndefined();
  expect(href.split(";")).toEqual([
    "intent:#Intent",
    "action=android.intent.action.PROCESS_TEXT",
    "type=text/plain",
    "S.android.intent.extra.PROCESS_TEXT=Nebel%20%26%20Tau%3B",
    "B.android.intent.extra.PROCESS_TEXT_READONLY=true",
    `S.browser_fallback_url=${encodeURIComponent(onWeb("de"))}`,
    "end",
  ]);
});

test.each([
  ["nb-NO", "no"],
  ["nn", "no"],
  ["zh-TW", "zh-TW"],
  ["zh-HK", "zh-TW"],
  ["zh-Hant-TW", "zh-TW"],
  ["zh-Hans-HK", "zh"],
  ["zh-CN", "zh"],
])("who reads %s gets the translation in %s", (language, target) => {
  const { opened } = openOn("X11; Linux Chrome/140", [language]);
  expect(new URL(opened).searchParams.get("tl")).toBe(target);
});
