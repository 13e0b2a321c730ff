import type { MessageCatalogue } from "./catalogues.ts";

/** The languages of the interface with their own names, in the order in which they are offered. */
export const LANGUAGE_NAMES = {
  ar: "العربية",
  de: "Deutsch",
  en: "English",
  es: "Español",
  fa: "فارسی",
  fr: "Français",
  hi: "हिन्दी",
  hu: "Magyar",
  it: "Italiano",
  ja: "日本語",
  ko: "한국어",
  pl: "Polski",
  "pt-BR": "Português (Brasil)",
  "pt-PT": "Português (Portugal)",
  ru: "Русский",
  th: "ไทย",
  tr: "Türkçe",
  zh: "简体中文",
  "zh-TW": "繁體中文",
} as const;
export type UiLanguage = keyof typeof LANGUAGE_NAMES;

export const isUiLanguage = (code: string): code is UiLanguage => Object.hasOwn(LANGUAGE_NAMES, code);
export const SUPPORTED_LANGUAGES: readonly UiLanguage[] = Object.keys(LANGUAGE_NAMES).filter(isUiLanguage);

/**
 * How the texts of a language are fetched, for instance
 * `de: async () => (await import("./de/texts.ts")).GERMAN`. English is always there.
 */
export const catalogueLoaders: Partial<Record<UiLanguage, () => Promise<MessageCatalogue>>> = {
  ar: async () => (await import("./ar/texts.ts")).ARABIC,
  de: async () => (await import("./de/texts.ts")).GERMAN,
  es: async () => (await import("./es/texts.ts")).SPANISH,
  fa: async () => (await import("./fa/texts.ts")).PERSIAN,
  fr: async () => (await import("./fr/texts.ts")).FRENCH,
  hi: async () => (await import("./hi/texts.ts")).HINDI,
  hu: async () => (await import("./hu/texts.ts")).HUNGARIAN,
  it: async () => (await import("./it/texts.ts")).ITALIAN,
  ja: async () => (await import("./ja/texts.ts")).JAPANESE,
  ko: async () => (await import("./ko/texts.ts")).KOREAN,
  pl: async () => (await import("./pl/texts.ts")).POLISH,
  "pt-BR": async () => (await import("./pt-BR/texts.ts")).BRAZILIAN,
  "pt-PT": async () => (await import("./pt-PT/texts.ts")).PORTUGUESE,
  ru: async () => (await import("./ru/texts.ts")).RUSSIAN,
  th: async () => (await import("./th/texts.ts")).THAI,
  tr: async () => (await import("./tr/texts.ts")).TURKISH,
  zh: async () => (await import("./zh/texts.ts")).SIMPLIFIED_CHINESE,
  "zh-TW": async () => (await import("./zh-TW/texts.ts")).TRADITIONAL_CHINESE,
};

/** With its usual script and country. Some systems add what belongs to no language tag ("en-US@posix"). */
function readLocale(tag: string): Partial<Intl.Locale> {
  try {
    return new Intl.Locale(tag.replace(/@.*/, "")).maximize();
  } catch {
    return {};
  }
}

/** The interface language for what a browser calls its language. */
export function convertDetectedLanguage(tag: string): UiLanguage {
  const { language = "en", script, region } = readLocale(tag);
  if (language === "zh") return script === "Hans" ? "zh" : "zh-TW";
  // In Africa and Asia it is written as in Portugal.
  if (language === "pt") return region === "BR" ? "pt-BR" : "pt-PT";
  return isUiLanguage(language) ? language : "en";
}
