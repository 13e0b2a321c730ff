import { getInterfaceLanguage } from "../../i18n/catalogRuntime.ts";
import { getDateTimeFormat } from "./getDateTimeFormat.ts";

/**
 * The name of a month, with its year if given. It is one of the Gregorian calendar also in languages that have another one,
 * where its first day lies in the month before.
 * @param month 0 to 11
 */
export function formatMonth(month: number, length: "short" | "long" = "short", year?: number): string {
  const options = { calendar: "gregory", month: length, ...(year && { year: "numeric" as const }) };
  return getDateTimeFormat(getInterfaceLanguage(), options).format(new Date(year ?? 2000, month));
}
