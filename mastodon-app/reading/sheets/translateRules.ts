import type { mastodon } from "masto";
import { localeMatch } from "../../core/i18n/localeMatch.ts";

/** Newer servers send their rules in several languages. */
export type Rule = Pick<mastodon.v1.Rule, "id" | "text"> & {
  translations?: Readonly<Record<string, { text: string }>> | null;
};

export type TranslatedRule = Rule & { _translatedText?: string | null };

/** "pt-Br" for "ptBr" and "es-419" for "es_419": the kit takes the keys for names of fields. */
const hyphenate = (key: string): string => key.replace(/(\p{Ll})(\p{Lu})/gu, "$1-$2").replaceAll("_", "-");

/** The key under which a rule stands in the given language, or the nearest one. */
export function getRuleTranslationKey({ translations }: Rule, locale: string | undefined): string | null {
  if (!locale) return null;
  const originals = new Map(Object.keys(translations ?? {}).map((key) => [hyphenate(key), key]));
  const match = localeMatch([locale], [...originals.keys()]);
  return (match && originals.get(match)) || null;
}

export function translateRules(
  rules: readonly Rule[] | null | undefined,
  locale: string | undefined,
): readonly TranslatedRule[] {
  if (!rules || !locale) return rules ?? [];
  return rules.map((rule) => {
    const key = getRuleTranslationKey(rule, locale);
    return { ...rule, _translatedText: key ? (rule.translations?.[key]?.text ?? null) : null };
  });
}
