import { noop } from "../../core/utils.ts";
import { FileRequestError, markIfPassing, requestFile } from "../catalogue/fileRequests.ts";

const FILE_CACHE_NAME = "plugins-v1";
const BINARY_CACHE_PREFIX = "plugin-binary-cache:";
/** Entries are stored under addresses; nothing is ever requested from this one. */
const BINARY_CACHE_ORIGIN = "https://plugin-binary-cache.invalid";

const readText = (response: Response): Promise<string | null> => response.text().catch(() => null);
/** What a stored answer was negotiated for doesn't matter: its address names one version of one file. */
const BY_ADDRESS = { ignoreVary: true };

interface FetchOptions {
  /** Remember that there is no such file. */
  doCacheNotFound?: boolean;
  isNotFound?: (status: number, body: string | null) => boolean;
}

/** The files of plugin releases. They never change, so what is stored is used without asking again. */
export class PluginCache {
  /** Fails with a `FileRequestError` for an answer outside 2xx, stored or fresh. */
  async fetch(
    address: string,
    { doCacheNotFound = false, isNotFound = (status) => status === 404 }: FetchOptions = {},
  ): Promise<Response> {
    const stored = await this.#find(address);
    const response = stored ?? (await requestFile(address));
    if (response.ok) {
      if (!stored) await this.#store(address, response);
      return response;
    }
    const copy = response.clone();
    const body = await readText(response);
    if (!stored && doCacheNotFound && isNotFound(response.status, body)) await this.#store(address, copy);
    throw markIfPassing(new FileRequestError(response.status, { address, body }), response);
  }

  async #find(address: string): Promise<Response | null> {
    try {
      const cache = await caches.open(FILE_CACHE_NAME);
      return (await cache.match(address, BY_ADDRESS)) ?? null;
    } catch (error) {
      console.warn("[plugins] could not look into the file cache", error);
      return null;
    }
  }

  /** A full disk costs another request next time, not the plugin. */
  async #store(address: string, response: Response): Promise<void> {
    try {
      const cache = await caches.open(FILE_CACHE_NAME);
      await cache.put(address, response.clone());
    } catch (error) {
      console.warn(`[plugins] could not store ${address}`, error);
    }
  }

  /** Deletes every file that isn't wanted any more. */
  async reconcile(wantedAddresses: readonly string[]): Promise<void> {
    const wanted = new Set(wantedAddresses.map((address) => new URL(address).href));
    const cache = await caches.open(FILE_CACHE_NAME);
    const stored = await cache.keys();
    await Promise.all(
      stored.filter(({ url }) => !wanted.has(url)).map((request) => cache.delete(request, BY_ADDRESS)),
    );
  }
}

/** "." and ".." would be steps in a path. */
const toAddress = (key: string) =>
  `${BINARY_CACHE_ORIGIN}/${key === "." || key === ".." ? "?" : ""}${encodeURIComponent(key)}`;
function toKey(address: string): string {
  const { pathname, search } = new URL(address);
  return decodeURIComponent((search || pathname).slice(1));
}

/** A full device loses drafts, and the browser may clear all that the client has stored, its sign-ins included. */
async function requireRoom(bytes: number): Promise<void> {
  const { usage = 0, quota = Infinity } = (await navigator.storage?.estimate()) ?? {};
  if (usage + bytes > quota / 2)
    throw new DOMException("Plugins have no more room on this device", "QuotaExceededError");
}

/** Older versions kept the bytes of all accounts together. Nobody can tell whose they are, and they take up room. */
const dropShared = (pluginId: string): Promise<boolean> => caches.delete(BINARY_CACHE_PREFIX + pluginId);

/** The bytes that plugins keep on this device, each plugin apart from the others, and for one account. */
export class PluginBinaryCache {
  readonly #prefix: string;
  /** One after another: many at once would each find the same room. */
  #lastPut: Promise<unknown> = Promise.resolve();

  constructor(did: string | null) {
    this.#prefix = `${BINARY_CACHE_PREFIX}${did ?? "visitor"}:`;
  }

  #open(pluginId: string): Promise<Cache> {
    return caches.open(this.#prefix + pluginId);
  }

  async get(pluginId: string, key: string): Promise<ArrayBuffer | null> {
    const response = await (await this.#open(pluginId)).match(toAddress(key));
    return (await response?.arrayBuffer()) ?? null;
  }

  async has(pluginId: string, key: string): Promise<boolean> {
    return (await (await this.#open(pluginId)).keys(toAddress(key))).length > 0;
  }

  async keys(pluginId: string): Promise<string[]> {
    return (await (await this.#open(pluginId)).keys()).map(({ url }) => toKey(url));
  }

  put(pluginId: string, key: string, data: ArrayBuffer): Promise<void> {
    const put = this.#lastPut.then(async () => {
      await dropShared(pluginId);
      await requireRoom(data.byteLength);
      await (await this.#open(pluginId)).put(toAddress(key), new Response(data));
    });
    this.#lastPut = put.catch(noop);
    return put;
  }

  async delete(pluginId: string, key: string): Promise<void> {
    await (await this.#open(pluginId)).delete(toAddress(key));
  }

  async clear(pluginId: string): Promise<void> {
    await dropShared(pluginId);
    await caches.delete(this.#prefix + pluginId);
  }
}
