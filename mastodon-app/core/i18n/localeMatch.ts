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

/** The best of the available languages for somebody who wants the requested ones; the given one when none fits. */
export const localeMatch = memoize(
  (requested: readonly string[], available: readonly string[], usual?: string): string | false => {
    const key = [requested, available, usual].join("|");
    const cache = store.session.getJSON(CACHE_KEY, isRecord) ?? {};
    const cached = Object.hasOwn(cache, key) ? cache[key] : undefined;
    if (typeof cached === "string") return cached;
    const matched = attempt(() => match(requested, available, usual ?? "")) || usual || false;
    if (matched) store.session.setJSON(CACHE_KEY, { ...cache, [key]: matched });
    return matched;
  },
);
