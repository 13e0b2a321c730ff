import { expect, it, vi } from "vitest";

async function start(language: string) {
  vi.resetModules();
  vi.stubGlobal("navigator", { languages: [language] });
  vi.stubGlobal("sessionStorage", {
    getItem: (key: string) => (key === "dtflocale" ? language : null),
    setItem() {},
  });
  const [{ getTranslationTargetLanguage }, { states }] = await Promise.all([
    import("./getTranslationTargetLanguage.ts"),
    import("./states.ts"),
  ]);
  return { getTranslationTargetLanguage, states };
}

it.each([
  ["pt-BR", "pt"],
  ["en-US", "en"],
  ["he-IL", "iw"],
  ["jv", "jw"],
  ["nb-NO", "no"],
  ["fil", "tl"],
  ["zh-Hant-HK", "zh-TW"],
  ["zh-Hans-SG", "zh-CN"],
  ["tlh", "en"],
])("translates for somebody who reads %s into %s", async (language, target) => {
  expect((await start(language)).getTranslationTargetLanguage()).toBe(target);
});

it("takes the chosen language when asked to", async () => {
  const { getTranslationTargetLanguage, states } = await start("de-DE");
  states.settings.contentTranslationTargetLanguage = "ja";
  expect([getTranslationTargetLanguage(true), getTranslationTargetLanguage()]).toEqual(["ja", "de"]);
});
