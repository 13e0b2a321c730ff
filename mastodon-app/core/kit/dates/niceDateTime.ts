import { getInterfaceLanguage } from "../../i18n/catalogRuntime.ts";
import { getDateTimeFormat } from "./getDateTimeFormat.ts";

export interface NiceDateTimeOptions {
  hideTime?: boolean;
  formatOpts?: Intl.DateTimeFormatOptions;
  /** In place of everything else */
  forceOpts?: Intl.DateTimeFormatOptions;
}

/** A date from a server. A day without a time is that day wherever it is read, not its midnight in London. */
export function readDate(date: Date | string | number): Date {
  const [, year, month, day] = (typeof date === "string" && /^(\d{4})-(\d{2})-(\d{2})$/.exec(date)) || [];
  const read = new Date(date);
  const isDay = year && !Number.isNaN(read.getTime());
  return isDay ? new Date(Number(year), Number(month) - 1, Number(day)) : read;
}

/** Servers write a day without a time as its midnight in London. */
const MIDNIGHT = /T00:00:00(\.0+)?Z$/;

/** Whether a date from a server names a day and no time */
export const isDay = (date: string): boolean => /^\d{4}-\d{2}-\d{2}$/.test(date.replace(MIDNIGHT, ""));

/** Like `readDate` where only the day counts */
export const readDay = (date: Date | string | number): Date =>
  readDate(typeof date === "string" ? date.replace(MIDNIGHT, "") : date);

/** Servers can send anything for a date; what can't be read isn't spoken of. */
export const hasDate = (date: Date | string | number | null | undefined): boolean =>
  Boolean(date) && !Number.isNaN(readDate(date ?? Number.NaN).getTime());

/** A date as people write it, with the year only when it is another one. Empty for what is no date. */
export function niceDateTime(
  date: Date | string | number | null | undefined,
  { hideTime, formatOpts, forceOpts }: NiceDateTimeOptions = {},
): string {
  const read = (hideTime ? readDay : readDate)(date ?? Number.NaN);
  if (Number.isNaN(read.getTime())) return "";
  const isThisYear = read.getFullYear() === new Date().getFullYear();
  const options = forceOpts ?? {
    year: isThisYear ? undefined : "numeric",
    month: "short",
    day: "numeric",
    hour: hideTime ? undefined : "numeric",
    minute: hideTime ? undefined : "numeric",
    ...formatOpts,
  };
  return getDateTimeFormat(getInterfaceLanguage(), options).format(read);
}
