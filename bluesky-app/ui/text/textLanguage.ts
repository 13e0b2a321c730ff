import { getBrowserLanguages } from "../../core/utils.ts";

/**
 * For the `lang` of what people write: it decides which letter forms Chinese and Japanese get, and which voice reads
 * the text out. Empty when several languages are named or none, which leaves both to the device.
 */
export function getTextLanguage(langs: readonly string[] | null | undefined): string {
  if (langs?.length !== 1) return "";
  const [language = ""] = langs;
  // Posts say "zh", whether the reader's Chinese is that of Taipei or of Beijing.
  return getBrowserLanguages().find((own) => own.startsWith(`${language}-`)) ?? language;
}
