/*
 * Checks that a lookup returns the key just as the rule spells it, fit for indexing its
 * translations, or null when no language matches.
 */
import { expect, it } from "vitest";
import { getRuleTranslationKey } from "./translateRules.ts";

it.each([
  ["pt-BR", "ptBr"],
  ["zh-CN", "zh-CN"],
  ["de-DE", "de"],
  ["es-419", "es_419"],
  ["ja-JP", null],
])("finds a rule for readers of %s under %s, however its keys are written", (locale, key) => {
  const text = { text: "Be kind" };
  const translations = { pt: text, ptBr: text, "zh-CN": text, de: text, es_419: text };
  expect(getRuleTranslationKey({ id: "1", text: "Be kind", translations }, locale)).toBe(key);
});
