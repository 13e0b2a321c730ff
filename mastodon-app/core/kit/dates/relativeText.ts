/*
 * Puts the distance between a date and a given now into words, in the language of the interface.
 * The long form picks a unit from a table and leaves the wording to `Intl`; the short form counts
 * up to a day and then passes on to the plain date. The caller supplies now, so one call measures
 * against a single moment.
 */
import { getInterfaceLanguage } from "../../i18n/catalogRuntime.ts";
import { t } from "../../i18n/t.ts";
import { attempt } from "../../util/attempt.ts";
import { memoize } from "../../util/memoize.ts";
import { shortenNumber } from "../numbers.ts";
import { getDateTimeFormat } from "./getDateTimeFormat.ts";

const MINUTE_S = 60;
const HOUR_S = 60 * MINUTE_S;
const DAY_S = 24 * HOUR_S;
/**
 * Months of 30 days and years of 365 are near enough for an age, but don't follow the calendar.
 */
const MONTH_S = 30 * DAY_S;
const YEAR_S = 365 * DAY_S;

/** Each unit, and the age in seconds from which the next one says it better. */
const UNITS: [unit: Intl.RelativeTimeFormatUnit, seconds: number, limit: number][] = [
  ["second", 1, MINUTE_S],
  ["minute", MINUTE_S, HOUR_S],
  ["hour", HOUR_S, DAY_S],
  ["day", DAY_S, MONTH_S],
  ["month", MONTH_S, YEAR_S],
  ["year", YEAR_S, Number.POSITIVE_INFINITY],
];

export const getRelativeTimeFormat = memoize(
  (locale: string): Intl.RelativeTimeFormat =>
    attempt(() => new Intl.RelativeTimeFormat(locale || undefined)) ?? new Intl.RelativeTimeFormat(),
);

/** "2 hours ago" */
export function getRelativeText(date: Date, nowMs: number): string {
  // Negative for the past, as `Intl.RelativeTimeFormat` expects it.
  const seconds = (date.getTime() - nowMs) / 1000;
  const [unit, length] = UNITS.find(([, , limit]) => Math.abs(seconds) < limit) ?? ["year", YEAR_S];
  // Rounds towards the past: 90 seconds ago is -1.5 minutes and becomes -2, while 90 seconds ahead
  // becomes 1.
  return getRelativeTimeFormat(getInterfaceLanguage()).format(Math.floor(seconds / length), unit);
}

/** "2h", and after a day the date */
export function getMicroText(date: Date, nowMs: number): string {
  // Negative for a date in the future, which therefore lands in the first branch and reads "1s".
  const age = (nowMs - date.getTime()) / 1000;
  if (age <= DAY_S) {
    if (age < MINUTE_S) return t("{0}s", [shortenNumber(Math.max(1, Math.floor(age)))]);
    if (age < HOUR_S) return t("{0}m", [shortenNumber(Math.floor(age / MINUTE_S))]);
    return t("{0}h", [shortenNumber(Math.floor(age / HOUR_S))]);
  }
  return getMicroDate(date, nowMs);
}

export function getMicroDate(date: Date, nowMs: number): string {
  const isThisYear = date.getFullYear() === new Date(nowMs).getFullYear();
  // `dateStyle` can't be combined with single fields such as `month`: the platform throws, hence
  // two separate sets.
  const options: Intl.DateTimeFormatOptions = isThisYear
    ? { month: "short", day: "numeric" }
    : { dateStyle: "short" };
  return getDateTimeFormat(getInterfaceLanguage(), options).format(date);
}
