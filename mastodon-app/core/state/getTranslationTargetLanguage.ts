import { localeMatch } from "../i18n/localeMatch.ts";
import { TRANSLATION_LANGUAGES } from "../i18n/translationLanguages.ts";
import { getUserLanguages } from "../i18n/userLanguages.ts";
import { states } from "./states.ts";

/** The codes of the translation proxies by those of the rest of the world, which has long called "iw" "he". */
const TARGET_CODES = new Map(
  Object.keys(TRANSLATION_LANGUAGES.tl).map((code) => {
    const target = code.replace("_", "-");
    return [Intl.getCanonicalLocales(target)[0] ?? target, target];
  }),
);

/**
 * The language that posts are translated into: what the user has chosen, if asked for, else what fits the user best.
 */
export function getTranslationTargetLanguage(fromSettings = false): string {
  const chosen = fromSettings && states.settings.contentTranslationTargetLanguage;
  if (chosen) return chosen;
  return TARGET_CODES.get(localeMatch(getUserLanguages(), [...TARGET_CODES.keys()], "en") || "en") ?? "en";
}
