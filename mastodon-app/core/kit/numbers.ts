import { getInterfaceLanguage } from "../i18n/catalogRuntime.ts";
import { attempt } from "../util/attempt.ts";
import { memoize } from "../util/memoize.ts";

export const getNumberFormat = memoize(
  (locale: string, options: Intl.NumberFormatOptions): Intl.NumberFormat =>
    attempt(() => new Intl.NumberFormat(locale, options)) ?? new Intl.NumberFormat(undefined, options),
);

/** Languages of the interface that have digits of their own */
const OWN_DIGITS = /^(ar|fa)\b/;

/** "1.9K" for 1999: a counter never promises more than there is. */
export function shortenNumber(number: number): string | number {
  const language = getInterfaceLanguage();
  // The platform takes longer to learn a language than to draw a post.
  if (Number.isInteger(number) && number >= 0 && number < 1000 && !OWN_DIGITS.test(language))
    return `${number}`;
  const format = () =>
    getNumberFormat(language, { notation: "compact", roundingMode: "floor" }).format(number);
  return attempt(format) ?? number;
}

/** Writes "16 megabytes" when it is called, in the language of that moment. */
export function formatUnit(value: number, unit: string): () => string {
  return () =>
    getNumberFormat(getInterfaceLanguage(), { style: "unit", unit, unitDisplay: "long" }).format(value);
}

const BYTE_UNITS = ["byte", "kilobyte", "megabyte", "gigabyte", "terabyte", "petabyte"];

/** "2.5 MB" */
export function formatBytes(bytes: number): string {
  const step = Math.floor(Math.log10(Math.max(1, bytes)) / 3);
  const position = Math.min(step, BYTE_UNITS.length - 1);
  return getNumberFormat(getInterfaceLanguage(), {
    style: "unit",
    unit: BYTE_UNITS[position],
    unitDisplay: position === 0 ? "long" : "short",
    maximumFractionDigits: 1,
  }).format(bytes / 1000 ** position);
}
