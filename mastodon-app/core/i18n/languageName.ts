import { getInterfaceLanguage } from "./catalogRuntime.ts";
import { LANGUAGE_AUTONYMS } from "./translationLanguages.ts";

export interface LanguageNameRequest {
  code: string;
  /** The language to name it in; that of the interface unless given. */
  locale?: string;
  /** For languages that nobody can name. */
  fallback?: string;
}

/** Codes that are in use but no language tags, with what they mean. */
const SPECIAL_CODES = new Map([
  ["zh-YUE", "YUE"],
  ["zh_HANT", "zh-Hant"],
  ["mnMong", "mn-Mong"],
]);

/** By the language of the interface, then by the request. */
const namesByLanguage = new Map<string, Map<string, string>>();
const displayNames = new Map<string, Intl.DisplayNames>();

/** The name of a language by its code, or "" when neither the platform nor our tables know it. */
export function languageName(request: string | LanguageNameRequest): string {
  const language = getInterfaceLanguage();
  const names = namesByLanguage.get(language) ?? new Map<string, string>();
  namesByLanguage.set(language, names);
  const { code, locale, fallback } = typeof request === "string" ? { code: request } : request;
  const key = [code, locale, fallback].join("|");
  const name = names.get(key) ?? findName(code, locale ?? language, fallback);
  names.set(key, name);
  return name;
}

function findName(code: string, locale: string, fallback?: string): string {
  if (!code) return fallback ?? "";
  try {
    const own = () => nameIn(code, code) ?? differing(LANGUAGE_AUTONYMS[code], code);
    return nameIn(code, locale) ?? (fallback === undefined ? own() : undefined) ?? fallback ?? "";
  } catch {
    // The platform knows neither of them as a language tag.
    return findSpecialName(code, locale) ?? fallback ?? "";
  }
}

function findSpecialName(code: string, locale: string): string | undefined {
  const tag = SPECIAL_CODES.get(code);
  if (!tag) return undefined;
  try {
    return nameIn(tag, SPECIAL_CODES.get(locale) ?? locale);
  } catch {
    return undefined;
  }
}

function nameIn(code: string, locale: string): string | undefined {
  const names =
    displayNames.get(locale) ?? new Intl.DisplayNames(locale, { type: "language", fallback: "none" });
  displayNames.set(locale, names);
  return differing(names.of(code), code);
}

function differing(name: string | undefined, code: string): string | undefined {
  return name && name.toLowerCase() !== code.toLowerCase() ? name : undefined;
}
