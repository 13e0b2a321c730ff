import type { mastodon } from "masto";
import { htmlToText } from "../../core/content/htmlToText.ts";
import { browserLanguageDetector } from "../../core/content/translation/browserTranslate.ts";
import { isSameLanguage } from "../../core/i18n/localeMatch.ts";
import { getTranslationTargetLanguage } from "../../core/state/getTranslationTargetLanguage.ts";
import { memoize, memoizeAsync } from "../../core/util/memoize.ts";

const LONGEST = 500;
const CERTAIN = 0.5;
const NO_LANGUAGE = ".mention, .hashtag, pre, code";

/** What of a post is written in a language: no names, tags, code or addresses. */
export const getDetectionText = memoize(
  (content: string, emojis: readonly mastodon.v1.CustomEmoji[] = []): string => {
    const text = emojis
      .reduce((rest, { shortcode }) => rest.replaceAll(`:${shortcode}:`, ""), content ?? "")
      .trim();
    if (!text) return "";
    return htmlToText(text, {
      preProcess(nodes) {
        for (const element of nodes.querySelectorAll(NO_LANGUAGE)) element.remove();
        for (const link of nodes.querySelectorAll("a")) {
          const isAddress = link.querySelector(".invisible") || /^https?:\/\//.test(link.textContent.trim());
          if (isAddress) link.remove();
        }
      },
    }).trim();
  },
);

export const hasTranslatableText = (content: string, emojis?: readonly mastodon.v1.CustomEmoji[]) =>
  getDetectionText(content, emojis) !== "";

/** A language that somebody is sure enough of. "und" stands for an undetermined one. */
function chooseCertain(guesses: readonly { language?: string; certainty?: number }[]): string | undefined {
  console.debug("[language]", ...guesses.slice(0, 3).map(({ language }) => language));
  const [best] = guesses;
  return best && (best.certainty ?? 0) > CERTAIN && best.language !== "und" ? best.language : undefined;
}

const isInLatinLetters = (language: string) => new Intl.Locale(language).maximize().script === "Latn";

/**
 * The letter statistics are sure as soon as they meet one rare group of letters, and so take "Ilse" for French. Among
 * languages with the same letters an answer counts when every second word gives it, and the others do too.
 */
async function guessByLetters(text: string): Promise<string | undefined> {
  const { detectAll } = await import("tinyld/light");
  const language = chooseCertain(
    detectAll(text).map(({ lang, accuracy }) => ({ language: lang, certainty: accuracy })),
  );
  if (!language || !isInLatinLetters(language)) return language;
  const words = text.split(/\s+/);
  const halves = [0, 1].map((half) => words.filter((_, index) => index % 2 === half).join(" "));
  return halves.every((half) => detectAll(half)[0]?.lang === language) ? language : undefined;
}

/** Guesses a post's language; null when it is anybody's guess. */
export const detectLang = memoizeAsync(async (text: string): Promise<string | null> => {
  const trimmed = text.trim();
  if (trimmed.length > LONGEST || !trimmed) return null;
  const found = (await browserLanguageDetector?.detect(trimmed).catch(() => undefined)) ?? [];
  const known = chooseCertain(
    found.map(({ detectedLanguage, confidence }) => ({ language: detectedLanguage, certainty: confidence })),
  );
  return known ?? (await guessByLetters(trimmed)) ?? null;
});

/** Whether the user would want a translation from a language. */
export function isForeignLanguage(
  language: string | null | undefined,
  hidden: readonly string[] = [],
): boolean {
  if (!language) return false;
  return ![getTranslationTargetLanguage(true), ...hidden].some((known) => isSameLanguage(known, language));
}
