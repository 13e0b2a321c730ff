/** What plugins keep on this device, whatever JSON can hold. */
export interface PluginLocalData {
  /** Null when nothing is kept. */
  get(pluginId: string): unknown;
  set(pluginId: string, data: unknown): void;
  clear(pluginId: string): void;
}

const KEY_PREFIX = "tavrelPluginLocalData:";
/** Of all plugins of all accounts; the rest is for the client, which keeps its sign-ins in the same store. */
const MAX_CHARACTERS = 2_000_000;
/** What each plugin can always keep, however much others have; it counts for nothing. */
const FREE_CHARACTERS = 50_000;

const isCounted = (text: string) => text.length > FREE_CHARACTERS;

function measureOthers(ownKey: string): number {
  return Object.keys(localStorage)
    .filter((key) => key.startsWith(KEY_PREFIX) && key !== ownKey)
    .map((key) => localStorage.getItem(key) ?? "")
    .filter(isCounted)
    .reduce((total, text) => total + text.length, 0);
}

/** For a signed-in account: other accounts of the device have data of their own. */
export class PluginLocalDataStore implements PluginLocalData {
  readonly #did: string;

  constructor(did: string) {
    this.#did = did;
  }

  #createKey(pluginId: string): string {
    return `${KEY_PREFIX}${this.#did}:${pluginId}`;
  }

  get(pluginId: string): unknown {
    try {
      return JSON.parse(localStorage.getItem(this.#createKey(pluginId)) ?? "null");
    } catch {
      return null;
    }
  }

  set(pluginId: string, data: unknown): void {
    const key = this.#createKey(pluginId);
    const text = JSON.stringify(data ?? null);
    const before = localStorage.getItem(key)?.length ?? 0;
    if (isCounted(text) && text.length > before && measureOthers(key) + text.length > MAX_CHARACTERS)
      throw new DOMException("Plugins have no more room on this device", "QuotaExceededError");
    localStorage.setItem(key, text);
  }

  clear(pluginId: string): void {
    localStorage.removeItem(this.#createKey(pluginId));
  }
}

/** For a visitor: gone with the page. */
export class PluginMemoryDataStore implements PluginLocalData {
  readonly #data = new Map<string, unknown>();

  get(pluginId: string): unknown {
    return this.#data.get(pluginId) ?? null;
  }

  set(pluginId: string, data: unknown): void {
    this.#data.set(pluginId, data);
  }

  clear(pluginId: string): void {
    this.#data.delete(pluginId);
  }
}
