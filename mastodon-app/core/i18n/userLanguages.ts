import { store } from "../storage/store.ts";
import { attempt } from "../util/attempt.ts";
import { memoize } from "../util/memoize.ts";

const STORED_LOCALE = "dtflocale";

/** The locale in which the platform writes dates by itself; null when it can't tell. */
export const getDateTimeFormatLocale = memoize((): string | null => {
  const stored = store.session.get(STORED_LOCALE);
  if (stored) return stored;
  const locale = attempt(() => new Intl.DateTimeFormat().resolvedOptions().locale) ?? null;
  if (locale) store.session.set(STORED_LOCALE, locale);
  return locale;
});

function listUserLanguages(): string[] {
  const languages = globalThis.navigator?.languages ?? [];
  const locale = getDateTimeFormatLocale();
  return locale && !languages.includes(locale) ? [locale, ...languages] : [...languages];
}

/** What the user reads, best first. Its regions tell how the user writes dates. */
export const getUserLanguages: () => readonly string[] = memoize(listUserLanguages);
