import { RELAY_COLLECTIONS_URL } from "../constants/urls.ts";
import type { IndexedDbService } from "../database/indexedDbService.ts";
import type { RelayInfoRecord } from "../database/records.ts";
import { fireAndForget } from "../util/fireAndForget.ts";
import { createLoader } from "../util/loader.ts";
import { listenOnline } from "../util/online.ts";
import { toReachableUrl } from "../util/practiceNames.ts";
import { readJson } from "../util/readJson.ts";
import { isWebsocketUrl } from "../util/urlTests.ts";
import { createRelayInfoRecord, readRelayDocument } from "./relayDocument.ts";

const CACHE_SIZE = 500;
const REQUEST_TIME_LIMIT_MS = 10_000;

/** A list of relays that somebody has put together. */
export interface RelayCollection {
  id: string;
  name: string;
  relays: string[];
}

function isRelayCollection(value: unknown): value is RelayCollection {
  const { id, name, relays }: Partial<RelayCollection> = Object(value);
  return (
    typeof id === "string" &&
    typeof name === "string" &&
    Array.isArray(relays) &&
    relays.every((relay) => typeof relay === "string")
  );
}

async function fetchRelayNip11(relayUrl: string): Promise<Record<string, unknown> | undefined> {
  // People's lists name other things, too.
  if (!isWebsocketUrl(relayUrl)) return undefined;
  try {
    const response = await fetch(toReachableUrl(relayUrl.replace(/^ws/, "http")), {
      headers: { Accept: "application/nostr+json" },
      signal: AbortSignal.timeout(REQUEST_TIME_LIMIT_MS),
    });
    return readRelayDocument(await readJson(response));
  } catch {
    return undefined;
  }
}

async function fetchRelayCollections(): Promise<RelayCollection[]> {
  const response = await fetch(toReachableUrl(RELAY_COLLECTIONS_URL), {
    signal: AbortSignal.timeout(REQUEST_TIME_LIMIT_MS),
  });
  if (!response.ok) throw new Error("Failed to fetch awesome relay collections");
  const { collections }: { collections?: unknown } = Object(await response.json());
  return Array.isArray(collections) ? collections.filter(isRelayCollection) : [];
}

export type RelayInfoService = ReturnType<typeof createRelayInfoService>;

/** What relays say about themselves: the stored record at once, refreshed once for as long as the page lives. */
export function createRelayInfoService(database: Pick<IndexedDbService, "getRelayInfo" | "putRelayInfo">) {
  let awesomeRelayCollections: Promise<RelayCollection[]> | undefined;
  /** Relays that have not answered. They are asked again once the network is back. */
  const silentUrls = new Set<string>();
  const listeners = new Set<(info: RelayInfoRecord) => void>();

  /** What can't be stored shows all the same. */
  const store = (info: RelayInfoRecord) => fireAndForget(() => database.putRelayInfo(info));

  async function ask(url: string): Promise<Record<string, unknown> | undefined> {
    const document = await fetchRelayNip11(url);
    if (document) silentUrls.delete(url);
    else silentUrls.add(url);
    return document;
  }

  async function refresh(url: string): Promise<void> {
    const document = await ask(url);
    // A relay that can't be asked now has not lost its name.
    if (!document) return;
    const info = createRelayInfoRecord(url, document);
    store(info);
    fetchDataloader.replace(url, info);
    for (const listener of listeners) listener(info);
  }
  listenOnline(() => silentUrls.forEach(refresh));

  async function load(url: string): Promise<RelayInfoRecord> {
    const stored = readRelayDocument(await database.getRelayInfo(url));
    if (stored) {
      refresh(url);
      return createRelayInfoRecord(url, stored);
    }
    const info = createRelayInfoRecord(url, await ask(url));
    store(info);
    return info;
  }

  const fetchDataloader = createLoader({
    loadEach: (urls) => urls.map(load),
    cacheSize: CACHE_SIZE,
    getCacheKey: (url: string) => url,
  });

  const getRelayInfo = (url: string): Promise<RelayInfoRecord | undefined> =>
    fetchDataloader.load(url).catch(() => undefined);

  return {
    getRelayInfo,
    getRelayInfos: (urls: string[]): Promise<(RelayInfoRecord | undefined)[]> =>
      Promise.all(urls.map(getRelayInfo)),
    /** Calls the listener with each record that comes later than the one given out. Returns what ends that. */
    listenRefreshed(listener: (info: RelayInfoRecord) => void): () => void {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    /** None when they can't be fetched; who asks again later may get them. */
    async getAwesomeRelayCollections(): Promise<RelayCollection[]> {
      awesomeRelayCollections ??= fetchRelayCollections();
      try {
        return await awesomeRelayCollections;
      } catch (error) {
        console.error("Error fetching awesome relay collections:", error);
        awesomeRelayCollections = undefined;
        return [];
      }
    },
  };
}
