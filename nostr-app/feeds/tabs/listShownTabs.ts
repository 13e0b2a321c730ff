import type { FeedTab } from "../../services/constants/tabs.ts";

/**
 * The tabs above a feed. Some feeds have no tab for the people of a day: whoever has hidden all others gets the first one
 * there, in place of an empty page.
 */
export function listShownTabs(feedTabs: readonly FeedTab[], is24hLeftOut: boolean): FeedTab[] {
  const possible = feedTabs.filter(({ builtin }) => !(is24hLeftOut && builtin === "24h"));
  const shown = possible.filter(({ hidden }) => !hidden);
  return shown.length > 0 ? shown : possible.slice(0, 1);
}
