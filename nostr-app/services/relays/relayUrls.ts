import type { NostrEvent } from "nostr-tools/core";
import { DEFAULT_RELAY_URLS, DEFAULT_SEARCH_RELAY_URLS } from "../constants/urls.ts";
import { localStorageService } from "../settings/localStorageService.ts";
import { normalizeUrl } from "../util/url.ts";
import { isWebsocketUrl } from "../util/urlTests.ts";

/** Where names, relay lists and notes are looked up when nothing better is known. Never empty. */
export function getDefaultRelayUrls(): string[] {
  const urls = localStorageService.getDefaultRelayUrls();
  return urls.length > 0 ? urls : [...DEFAULT_RELAY_URLS];
}

/** Relays that answer a full-text search. Never empty. */
export function getSearchRelayUrls(): string[] {
  const urls = localStorageService.getSearchRelayUrls();
  return urls.length > 0 ? urls : [...DEFAULT_SEARCH_RELAY_URLS];
}

export function excludeDefaultRelays(urls: string[]): string[] {
  const defaultUrls = getDefaultRelayUrls();
  return urls.filter((url) => !defaultUrls.includes(url));
}

/** Joins the lists, each address once; with a number in front only the first so many. */
export function dedupeRelayUrls(...lists: string[][]): string[];
export function dedupeRelayUrls(limit: number, ...lists: string[][]): string[];
export function dedupeRelayUrls(first: number | string[] = [], ...lists: string[][]): string[] {
  if (typeof first !== "number") return [...new Set([first, ...lists].flat())];
  return [...new Set(lists.flat())].slice(0, first);
}

/** The relays that an event names in its `relay` and `r` tags. */
export function getRelayUrlsFromTags({ tags }: Pick<NostrEvent, "tags">): string[] {
  const urls = tags.flatMap(([name, value = ""]) =>
    (name === "relay" || name === "r") && isWebsocketUrl(value) ? [normalizeUrl(value)] : [],
  );
  return [...new Set(urls)].filter((url) => url !== "");
}
