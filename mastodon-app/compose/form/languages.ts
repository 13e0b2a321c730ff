import { languageName } from "../../core/i18n/languageName.ts";
import { LANGUAGES } from "../../core/i18n/languages.ts";
import { localeMatch } from "../../core/i18n/localeMatch.ts";
import { getDateTimeFormatLocale } from "../../core/i18n/userLanguages.ts";

const NAMES = new Map(LANGUAGES.map(([code, name, autonym]) => [code, { name, autonym }]));
const SPELLINGS = new Map(LANGUAGES.map(([code]) => [code.toLowerCase(), code]));

/** A language of the list, whatever case its code was written in. */
export const findLanguage = (code: string | null | undefined) =>
  code ? SPELLINGS.get(code.toLowerCase()) : undefined;

/**
 * The language of the list that fits a locale best. Its own comes before its relatives: a Serbian who writes in Latin
 * letters is no Montenegrin.
 */
function matchLanguage(locale: string): string | undefined {
  const [own = ""] = locale.split("-");
  const matched = localeMatch([locale], [...NAMES.keys()]);
  return matched && matched.split("-")[0] === own ? matched : (findLanguage(own) ?? (matched || undefined));
}

/** What this device's user most likely writes in. */
export const DEFAULT_LANGUAGE =
  [getDateTimeFormatLocale(), ...(globalThis.navigator?.languages ?? [])]
    .map((locale) => locale && matchLanguage(locale))
    .find(Boolean) || "en";

/** The code under which the list has the language of a post: some servers write "mnMong" for "mn-Mong". */
export function normalizeLanguageCode(code: string | null | undefined): string | undefined {
  if (!code) return undefined;
  if (NAMES.has(code)) return code;
  const split = code.replace(/(\p{Ll})(\p{Lu})/gu, "$1-$2");
  return NAMES.has(split) ? split : undefined;
}

export const getNativeName = (code: string) => NAMES.get(code)?.autonym ?? code;

export interface LanguageChoice {
  code: string;
  label: string;
}

export interface LanguageChoices {
  /** What this user is likely to choose, the current one first. */
  near: LanguageChoice[];
  others: LanguageChoice[];
}

function createChoice(code: string): LanguageChoice {
  const { name, autonym } = NAMES.get(code) ?? { name: code, autonym: code };
  const shown = languageName({ code, fallback: name });
  return { code, label: shown === autonym ? shown : `${autonym} - ${shown}` };
}

/** @param likely may name languages twice, and ones that the list lacks. */
export function listLanguages(current: string, likely: readonly (string | undefined)[]): LanguageChoices {
  const near = new Set([current, ...likely.map(findLanguage).filter((code) => code !== undefined)]);
  const byName = (a: string, b: string) => (NAMES.get(a)?.name ?? a).localeCompare(NAMES.get(b)?.name ?? b);
  const first = [...near].sort((a, b) => (a === current ? -1 : b === current ? 1 : byName(a, b)));
  const others = [...NAMES.keys()].filter((code) => !near.has(code)).sort(byName);
  return { near: first.map(createChoice), others: others.map(createChoice) };
}
