export interface InterfaceLocale {
  code: string;
  name: string;
  nativeName: string;
  /** How much of the interface is translated, in percent. */
  completion: number;
  /** Whether the language is offered. */
  listed: boolean;
}

type Row = [code: string, name: string, nativeName: string, completion: number, listed?: false];

const ROWS: Row[] = [
  ["ar-SA", "Arabic", "العربية", 19, false],
  ["ca-ES", "Catalan", "català", 100],
  ["cs-CZ", "Czech", "čeština", 62],
  ["de-DE", "German", "Deutsch", 92],
  ["eo-UY", "Esperanto", "Esperanto", 82],
  ["es-ES", "Spanish", "español", 100],
  ["eu-ES", "Basque", "euskara", 91],
  ["fa-IR", "Persian", "فارسی", 54],
  ["fi-FI", "Finnish", "suomi", 99],
  ["fr-FR", "French", "français", 96],
  ["gl-ES", "Galician", "galego", 100],
  ["he-IL", "Hebrew", "עברית", 34, false],
  ["it-IT", "Italian", "italiano", 100],
  ["ja-JP", "Japanese", "日本語", 63],
  ["kab", "Kabyle", "Taqbaylit", 85],
  ["ko-KR", "Korean", "한국어", 68],
  ["lt-LT", "Lithuanian", "lietuvių", 78],
  ["nb-NO", "Norwegian Bokmål", "norsk bokmål", 39, false],
  ["nl-NL", "Dutch", "Nederlands", 57],
  ["pl-PL", "Polish", "polski", 100],
  ["pt-BR", "Portuguese", "português", 100],
  ["pt-PT", "Portuguese", "português", 79],
  ["ru-RU", "Russian", "русский", 91],
  ["th-TH", "Thai", "ไทย", 7, false],
  ["tr-TR", "Turkish", "Türkçe", 39, false],
  ["uk-UA", "Ukrainian", "українська", 91],
  ["zh-CN", "Simplified Chinese", "简体中文", 100],
  ["zh-TW", "Traditional Chinese", "繁體中文", 32, false],
];

/** The languages that the interface is translated into, apart from English. */
export const LOCALES: readonly InterfaceLocale[] = ROWS.map(
  ([code, name, nativeName, completion, listed = true]) => ({ code, name, nativeName, completion, listed }),
);

/** The languages that users are offered. */
export const LISTED_LOCALES: readonly string[] = [
  "en",
  ...LOCALES.flatMap(({ code, listed }) => (listed ? code : [])),
];

/** The languages that a start may choose. */
export const ALL_LOCALES = LISTED_LOCALES;

/** Not every browser can tell the direction of a language, and the few of ours that go leftwards don't change. */
export const RIGHT_TO_LEFT_LOCALES: readonly string[] = ["ar-SA", "fa-IR", "he-IL"];
