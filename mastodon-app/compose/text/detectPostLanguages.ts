import { browserLanguageDetector } from "../../core/content/translation/browserTranslate.ts";

/** Up to two languages that a text may be written in, the likelier first; nothing when nobody can tell. */
export async function detectPostLanguages(text: string): Promise<string[] | undefined> {
  const found = await browserLanguageDetector?.detect(text).catch(() => undefined);
  const own = found?.slice(0, 2).map(({ detectedLanguage }) => detectedLanguage);
  if (own?.length) return own;
  const { detectAll } = await import("tinyld/light");
  const guessed = detectAll(text)
    .slice(0, 2)
    .map(({ lang }) => lang);
  return guessed.length > 0 ? guessed : undefined;
}
