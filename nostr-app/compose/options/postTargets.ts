import type { lookupMessage } from "../../i18n/lookupMessage.ts";
import type { PostTargetItem } from "../../services/database/records.ts";
import { simplifyUrl } from "../../services/util/urlTests.ts";

const OPTIMAL_RELAYS: PostTargetItem = { type: "optimalRelays" };

export const isOptimalRelays = ({ type }: PostTargetItem): boolean => type === "optimalRelays";

/** What a new post begins with: the relays it was opened from, else those that have the protected note it answers. */
export function getFirstTargets(openFrom: string[], seenRelayUrls: string[]): PostTargetItem[] {
  const urls = new Set(openFrom.length > 0 ? openFrom : seenRelayUrls);
  return urls.size > 0 ? Array.from(urls, (url) => ({ type: "relay", url })) : [OPTIMAL_RELAYS];
}

export const getTargetUrls = (items: PostTargetItem[]): string[] =>
  items.flatMap((item) => {
    if (item.type === "relay") return [item.url];
    return item.type === "relaySet" ? item.urls : [];
  });

/** A post for chosen relays alone is probably meant to stay there. */
export const suggestsProtection = (items: PostTargetItem[]): boolean =>
  items.length > 0 && !items.some(isOptimalRelays);

/** Whether the post stays on the relays that it is sent to. */
export interface Protection {
  isOn: boolean;
  /** The user has switched it, and another choice of relays changes nothing. */
  isByHand: boolean;
}

/** While no relay is chosen at all it stays as it was: what was meant for a few must not go to everybody. */
export function followTargets(protection: Protection, items: PostTargetItem[]): Protection {
  if (protection.isByHand || items.length === 0) return protection;
  return { isOn: suggestsProtection(items), isByHand: false };
}

export function isSameTarget(a: PostTargetItem, b: PostTargetItem): boolean {
  if (a.type === "relay") return b.type === "relay" && a.url === b.url;
  if (a.type === "relaySet") return b.type === "relaySet" && a.id === b.id;
  return isOptimalRelays(b);
}

export function toggleTarget(items: PostTargetItem[], target: PostTargetItem): PostTargetItem[] {
  const others = items.filter((item) => !isSameTarget(item, target));
  return others.length < items.length ? others : [...items, target];
}

export function describeTargets(items: PostTargetItem[], t: typeof lookupMessage): string {
  const urls = getTargetUrls(items);
  if (items.length === 0) return t("No relays selected");
  if (items.length === 1 && items.some(isOptimalRelays)) return t("Optimal relays");
  if (items.length === 1 && urls.length === 1) return simplifyUrl(urls[0] ?? "");
  return items.some(isOptimalRelays)
    ? t("Optimal relays and {{count}} other relays", { count: urls.length })
    : t("{{count}} relays", { count: urls.length });
}
