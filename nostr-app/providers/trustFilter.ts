import type { lookupMessage } from "../i18n/lookupMessage.ts";

/** The minimum trust scores offered as presets; the labels are message keys. */
export const trustFilterLevels = [
  { value: 0, label: "trust-filter.off" },
  { value: 60, label: "trust-filter.low" },
  { value: 80, label: "trust-filter.medium" },
  { value: 90, label: "trust-filter.high" },
  { value: 100, label: "trust-filter.wot" },
] as const;

/** What a minimum trust score does to a list, in words. */
export function describeTrustFilter(score: number, t: typeof lookupMessage): string {
  if (score === 0) return t("trust-filter.show-all-content");
  if (score === 100) return t("trust-filter.only-show-wot");
  return t("trust-filter.hide-bottom-percent", { score });
}
