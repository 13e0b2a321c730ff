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
  return year ? new Date(Number(year), Number(month) - 1, Number(day)) : new Date(date);
}

/** A date as people write it, with the year only when it is another one. Empty for what is no date. */
export function niceDateTime(
  date: Date | string | number | null | undefined,
  { hideTime, formatOpts, forceOpts }: NiceDateTimeOptions = {},
): string {
  const read = readDate(date ?? Number.NaN);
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
