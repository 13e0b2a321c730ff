/*
 * Binds the stored keys for relays, relay sets, relay logins and media servers to getters and
 * setters. `createNetworkSettings` gives each key a format, and most a default, through the
 * `keep`, `share` and `shareMap` it receives, and returns an object that largely passes on their
 * `get` and `set`. What differs by account sits in maps that go by public key, and the getters for
 * these supply a value where an account has no entry. A relay set or relay list that fails its
 * check reads as undefined.
 */
import { StorageKey } from "../constants/storageKeys.ts";
import {
  DEFAULT_BLOSSOM_CACHE_SERVER_URL,
  DEFAULT_FAVICON_URL_TEMPLATE,
  DEFAULT_RELAY_URLS,
  DEFAULT_SEARCH_RELAY_URLS,
} from "../constants/urls.ts";
import type { RelaySet } from "../relays/relaySet.ts";
import { isTorBrowser } from "../util/browser.ts";
import { normalizeUrl } from "../util/url.ts";
import { flag, isObject, json, listOf, mapOf, plainText, readTexts } from "./formats.ts";
import { type MediaUploadServiceConfig, readMediaUploadServiceConfig } from "./serviceConfigs.ts";
import type { StoredValues } from "./storedValues.ts";

/**
 * Without a readable `relayUrls` the whole set is undefined, while an empty list is truthy and
 * gives a set without relays. When `aTag` can't be read, its key is left out instead of being
 * there as undefined.
 */
function readRelaySet(value: unknown): RelaySet | undefined {
  if (!isObject(value) || typeof value.id !== "string" || typeof value.name !== "string") return undefined;
  const relayUrls = readTexts(value.relayUrls);
  const aTag = readTexts(value.aTag);
  return relayUrls && { id: value.id, name: value.name, relayUrls, ...(aTag && { aTag }) };
}

/** Relays and servers that the client talks to. */
export function createNetworkSettings({ keep, share, shareMap }: StoredValues) {
  // An empty list reads as undefined, just as a malformed one does, so a stored [] isn't taken for
  // a list of relays.
  const relayList = json((value) => {
    const urls = readTexts(value);
    return urls?.length ? urls : undefined;
  });
  // The defaults are copied, so that whoever alters the returned array leaves the shared constant
  // as it is.
  const defaultRelays = share(StorageKey.DEFAULT_RELAY_URLS, relayList, () => [...DEFAULT_RELAY_URLS]);
  const searchRelays = share(StorageKey.SEARCH_RELAY_URLS, relayList, () => [...DEFAULT_SEARCH_RELAY_URLS]);
  const relaySets = share(StorageKey.RELAY_SETS, json(listOf(readRelaySet)), () => []);
  // On by default except in Tor Browser, which can reach onion addresses.
  const onionFilter = keep(StorageKey.FILTER_OUT_ONION_RELAYS, flag(true), !isTorBrowser());
  const insecureConnections = keep(StorageKey.ALLOW_INSECURE_CONNECTION, flag(false), false);
  const cacheServer = keep(StorageKey.BLOSSOM_CACHE_SERVER_URL, plainText, DEFAULT_BLOSSOM_CACHE_SERVER_URL);
  const isCacheServerOn = keep(StorageKey.BLOSSOM_CACHE_SERVER_ENABLED, flag(false), false);
  const faviconTemplate = keep(StorageKey.FAVICON_URL_TEMPLATE, plainText, DEFAULT_FAVICON_URL_TEMPLATE);
  const tooManyRelaysAlert = keep(StorageKey.DISMISSED_TOO_MANY_RELAYS_ALERT, flag(false), false);
  const relaysAwaitingLists = shareMap(StorageKey.RELAYS_AWAITING_LISTS_MAP, json(mapOf(readTexts)));
  const relayLogins = shareMap(StorageKey.RELAY_LOGINS_MAP, json(mapOf(readTexts)));
  const uploadServices = shareMap(
    StorageKey.MEDIA_UPLOAD_SERVICE_CONFIG_MAP,
    json(mapOf(readMediaUploadServiceConfig)),
  );

  return {
    /** As stored; `getDefaultRelayUrls` of the relay helpers is never empty. */
    getDefaultRelayUrls: defaultRelays.get,
    setDefaultRelayUrls: defaultRelays.set,
    getSearchRelayUrls: searchRelays.get,
    setSearchRelayUrls: searchRelays.set,
    getRelaySets: relaySets.get,
    setRelaySets: relaySets.set,
    getFilterOutOnionRelays: onionFilter.get,
    setFilterOutOnionRelays: onionFilter.set,
    getAllowInsecureConnection: insecureConnections.get,
    setAllowInsecureConnection: insecureConnections.set,
    getDismissedTooManyRelaysAlert: tooManyRelaysAlert.get,
    setDismissedTooManyRelaysAlert: tooManyRelaysAlert.set,
    /** Relays that the account writes to now, and that have yet to get its lists. */
    getRelaysAwaitingLists: (pubkey: string): string[] => relaysAwaitingLists.getEntry(pubkey) ?? [],
    // An empty list is passed on as undefined, so that no entry has to stand for "nothing
    // awaited"; the getter answers [] for a missing one.
    setRelaysAwaitingLists: (pubkey: string, urls: string[]) =>
      relaysAwaitingLists.setEntry(pubkey, urls.length > 0 ? urls : undefined),
    /** Relays where the account has pressed "Login": they know it already, and no other account of this device. */
    getRelayLogins: (pubkey: string): string[] => relayLogins.getEntry(pubkey) ?? [],
    // Builds on the map that `change` hands in and carries the other accounts' entries over. Known
    // [a, b] and new [b, c] give [a, b, c].
    addRelayLogins: (pubkey: string, urls: string[]) =>
      relayLogins.change((known) => ({
        ...known,
        [pubkey]: [...new Set([...(known[pubkey] ?? []), ...urls])],
      })),
    /** Whoever has refused a login after all isn't asked again without a press, after a reload either. */
    forgetRelayLogin(pubkey: string, relayUrl: string): void {
      // The caller has to pass `relayUrl` in normalized form, since only the stored side is
      // normalized here. When no url matches, the lengths are equal and nothing is written.
      const known = relayLogins.getEntry(pubkey) ?? [];
      const others = known.filter((url) => normalizeUrl(url) !== relayUrl);
      if (others.length < known.length) relayLogins.setEntry(pubkey, others);
    },

    getBlossomCacheServerUrl: cacheServer.get,
    setBlossomCacheServerUrl: cacheServer.set,
    getBlossomCacheServerEnabled: isCacheServerOn.get,
    setBlossomCacheServerEnabled: isCacheServerOn.set,
    getFaviconUrlTemplate: faviconTemplate.get,
    setFaviconUrlTemplate: faviconTemplate.set,
    // Without a public key, or without a stored choice for it, the answer is Blossom.
    getMediaUploadServiceConfig: (pubkey?: string | null): MediaUploadServiceConfig =>
      (pubkey ? uploadServices.getEntry(pubkey) : undefined) ?? { type: "blossom" },
    setMediaUploadServiceConfig: (
      pubkey: string,
      config: MediaUploadServiceConfig,
    ): MediaUploadServiceConfig => {
      uploadServices.setEntry(pubkey, config);
      return config;
    },
  };
}
