import { getIntlLanguage } from "./intlLanguage.ts";

/** Writes a part of 1 as the chosen language writes percents: the sign may stand first, or after a space. */
export const formatPercent = (part: number, decimals = 0): string =>
  part.toLocaleString(getIntlLanguage(), {
    style: "percent",
    minimumFractionDigits: decimals,
    maximumFractionDigits: decimals,
  });
