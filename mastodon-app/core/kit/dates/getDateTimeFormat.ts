import { getUserLanguages } from "../../i18n/userLanguages.ts";
import { attempt } from "../../util/attempt.ts";
import { memoize } from "../../util/memoize.ts";

/** A formatter keeps the time zone that it was made in, and people travel with an open page. */
const ZONE_LIFE_MS = 300_000;

const getRegion = (locale: string) => attempt(() => new Intl.Locale(locale).region);

/** "en" for readers in Britain is "en-GB". A tag that the platform rejects stays as it is. */
function moveToRegion(locale: string, region: string): string {
  return attempt(() => new Intl.Locale(locale, { region }).toString()) ?? locale;
}

const getLanguage = (locale: string) => attempt(() => new Intl.Locale(locale).maximize());

/** The first candidate that the user reads, or else the user's own kind of that language. */
function chooseLocale(candidates: readonly string[]): string | undefined {
  const exact = candidates.find((candidate) => getUserLanguages().includes(candidate));
  if (exact) return exact;
  const wanted = getLanguage(candidates[0] ?? "");
  return getUserLanguages().find((locale) => {
    const { language, script } = getLanguage(locale) ?? {};
    return language !== undefined && language === wanted?.language && script === wanted.script;
  });
}

/**
 * Writes dates in this language, as people do where the user lives: an English interface on a British system has the day
 * before the month.
 */
export const getDateTimeFormat = memoize(
  (locale: string, options: Intl.DateTimeFormatOptions): Intl.DateTimeFormat => {
    const region = getUserLanguages().map(getRegion).find(Boolean);
    const candidates = [
      ...(region && region !== getRegion(locale) ? [moveToRegion(locale, region)] : []),
      locale,
      locale.replace(/-[a-z]+$/i, ""),
    ];
    const chosen = chooseLocale(candidates) ?? locale;
    return (
      attempt(() => new Intl.DateTimeFormat(chosen, options)) ?? new Intl.DateTimeFormat(undefined, options)
    );
  },
  { expires: ZONE_LIFE_MS },
);
