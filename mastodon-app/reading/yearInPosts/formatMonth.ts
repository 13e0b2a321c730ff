import { getInterfaceLanguage } from "../../core/i18n/catalogRuntime.ts";

/** @param month 0 to 11 */
export const formatMonth = (month: number, length: "short" | "long" = "short"): string =>
  new Date(2000, month, 1).toLocaleDateString(getInterfaceLanguage(), { month: length });
