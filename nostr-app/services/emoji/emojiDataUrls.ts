import german from "emoji-picker-element-data/de/cldr/data.json?url";
import english from "emoji-picker-element-data/en/emojibase/data.json?url";
import spanish from "emoji-picker-element-data/es/cldr/data.json?url";
import french from "emoji-picker-element-data/fr/cldr/data.json?url";
import hindi from "emoji-picker-element-data/hi/cldr/data.json?url";
import hungarian from "emoji-picker-element-data/hu/cldr/data.json?url";
import italian from "emoji-picker-element-data/it/cldr/data.json?url";
import japanese from "emoji-picker-element-data/ja/cldr/data.json?url";
import korean from "emoji-picker-element-data/ko/cldr/data.json?url";
import polish from "emoji-picker-element-data/pl/cldr/data.json?url";
import portuguese from "emoji-picker-element-data/pt/cldr/data.json?url";
import russian from "emoji-picker-element-data/ru/cldr/data.json?url";
import thai from "emoji-picker-element-data/th/cldr/data.json?url";
import simplifiedChinese from "emoji-picker-element-data/zh/cldr/data.json?url";
import traditionalChinese from "emoji-picker-element-data/zh-hant/cldr/data.json?url";
import type { UiLanguage } from "../../i18n/uiLanguages.ts";

/** Where it says what emoji are called. For Arabic, Persian and Turkish nobody has written that down yet. */
export const emojiDataUrls: Partial<Record<UiLanguage, string>> & { en: string } = {
  en: english,
  de: german,
  es: spanish,
  fr: french,
  hi: hindi,
  hu: hungarian,
  it: italian,
  ja: japanese,
  ko: korean,
  pl: polish,
  "pt-BR": portuguese,
  "pt-PT": portuguese,
  ru: russian,
  th: thai,
  zh: simplifiedChinese,
  "zh-TW": traditionalChinese,
};
