import { match } from "@formatjs/intl-localematcher";
import { store } from "../storage/store.ts";
import { attempt } from "../util/attempt.ts";
import { isRecord } from "../util/isRecord.ts";
import { memoize } from "../util/memoize.ts";

declare global {
  var _localeMatch: typeof match | undefined;
}

globalThis._localeMatch = match;

const CACHE_KEY = "localeMatchCache";

const isTag = (code: string): boolean => attempt(() => Intl.getCanonicalLocales(code)) !== null;

/**
 * The best of the available languages for somebody who wants the requested ones; the given one when none fits. Codes in
 * use that are no language tags ("zh-YUE") are passed over: one of them would make the platform refuse all others.
 */
export const localeMatch = memoize(
  (wanted: readonly string[], offered: readonly string[], usual?: string): string | false => {
    const [requested, available] = [wanted.filter(isTag), offered.filter(isTag)];
    const key = [requested, available, usual].join("|");
    const cache = store.session.getJSON(CACHE_KEY, isRecord) ?? {};
    const cached = Object.hasOwn(cache, key) ? cache[key] : undefined;
    if (typeof cached === "string") return cached;
    const matched = attempt(() => match(requested, available, usual ?? "")) || usual || false;
    if (matched) store.session.setJSON(CACHE_KEY, { ...cache, [key]: matched });
    return matched;
  },
);

/**
 * Whether who reads one language reads the other as well, both ways: most who speak Welsh read English, and few who speak
 * English read Welsh.
 */
export const isSameLanguage = (one: string, other: string): boolean =>
  one === other || Boolean(localeMatch([one], [other]) && localeMatch([other], [one]));
