import { isRecord } from "../readers.ts";
import { markIfPassing, requestFile } from "./fileRequests.ts";
import { readTexts } from "./pluginManifest.ts";

const CACHE_TTL_MS = 120_000;
const LOCAL_INDEX_URL = "/plugins-local/index.json";

export interface PluginListing {
  id: string;
  name: string;
  description?: string;
  author?: string;
  /** Absent for plugins of this machine. */
  repo?: string;
}

/** Entries that can't be shown or installed are left out; they must not cost the user all others. */
function readListings(source: unknown): PluginListing[] {
  if (!Array.isArray(source)) throw new Error("The plugin registry is not a list");
  return source.filter(isRecord).flatMap((entry) => {
    const { id, name, description: _description, author: _author, repo: _repo, ...members } = entry;
    if (typeof id !== "string" || !id || typeof name !== "string") return [];
    return [{ ...members, id, name, ...readTexts(entry, ["description", "author", "repo"]) }];
  });
}

/** A list of plugins that can be installed. */
export class PluginRegistry {
  async getListings(): Promise<PluginListing[]> {
    throw new Error("not implemented");
  }

  async getListing(pluginId: string): Promise<PluginListing | null> {
    return (await this.getListings()).find(({ id }) => id === pluginId) ?? null;
  }
}

/** The community's list. It is read again after two minutes. */
export class RemotePluginRegistry extends PluginRegistry {
  readonly #address: string;
  #newest: { fetchedAtMs: number; listings: PluginListing[] } | null = null;

  constructor(address: string) {
    super();
    this.#address = address;
  }

  override async getListings(): Promise<PluginListing[]> {
    if (this.#newest && performance.now() - this.#newest.fetchedAtMs < CACHE_TTL_MS)
      return this.#newest.listings;
    const response = await requestFile(this.#address, { cache: "no-store" });
    if (!response.ok) throw markIfPassing(new Error(`registry HTTP ${response.status}`), response);
    const fetchedAtMs = performance.now();
    const listings = readListings(await response.json());
    this.#newest = { fetchedAtMs, listings };
    return listings;
  }
}

/** The plugins that an author serves from this machine, read anew each time. */
export class LocalPluginRegistry extends PluginRegistry {
  override async getListings(): Promise<PluginListing[]> {
    const response = await requestFile(LOCAL_INDEX_URL);
    if (!response.ok) throw new Error(`local registry HTTP ${response.status}`);
    return readListings(await response.json());
  }
}
