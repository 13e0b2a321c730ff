import type { FailedTranslation, Translation } from "./translation.ts";

type Availability = "available" | "downloadable" | "downloading" | "unavailable";

/** The platform's own detector and translator work on the device. Few browsers have them, and not for all languages. */
interface Detector {
  detect(text: string): Promise<{ detectedLanguage: string; confidence: number }[]>;
}

interface LanguagePair {
  sourceLanguage: string;
  targetLanguage: string;
}

declare global {
  interface Window {
    LanguageDetector?: {
      availability(): Promise<Availability>;
      create(options?: object): Promise<Detector>;
    };
    Translator?: {
      availability(pair: LanguagePair): Promise<Availability>;
      create(pair: LanguagePair): Promise<{ translate(text: string): Promise<string> }>;
    };
  }
}

/** Absent until it is ready, and where the platform has none. */
export let browserLanguageDetector: Detector | undefined;

async function createDetector(): Promise<void> {
  const platform = window.LanguageDetector;
  if (!platform || (await platform.availability()) === "unavailable") return;
  // It may have to be downloaded first.
  browserLanguageDetector = await platform.create();
}

createDetector().catch(() => {
  // The client does without.
});

export const hasBrowserTranslator = () => Boolean(window.LanguageDetector && window.Translator);

async function detect(text: string): Promise<string> {
  if (!browserLanguageDetector) throw new Error("No language detector");
  const [best] = await browserLanguageDetector.detect(text);
  if (!best) throw new Error("No language detected");
  return best.detectedLanguage;
}

async function translate(text: string, source: string, target: string): Promise<Translation> {
  const detectedSourceLanguage = source === "auto" ? await detect(text) : undefined;
  const sourceLanguage = detectedSourceLanguage ?? source;
  const pair = { sourceLanguage, targetLanguage: target };
  const translator = window.Translator;
  if (!translator || (await translator.availability(pair)) === "unavailable") {
    throw new Error(`Unsupported language pair: ${sourceLanguage} -> ${target}`);
  }
  const content = await (await translator.create(pair)).translate(text);
  return { content, detectedSourceLanguage, provider: "browser" };
}

/** Translates on the device. Gives the error where that can't be done. */
export async function browserTranslate(
  text: string,
  source: string,
  target: string,
): Promise<Translation | FailedTranslation> {
  const result = await translate(text, source, target).catch((error: unknown) => ({ error }));
  console.groupCollapsed(`💬 BROWSER TRANSLATE ${text}`);
  console.log(source, "->", target, result);
  console.groupEnd();
  return result;
}
