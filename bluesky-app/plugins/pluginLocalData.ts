/** What plugins keep on this device, whatever JSON can hold. */
export interface PluginLocalData {
  /** Null when nothing is kept. */
  get(pluginId: string): unknown;
  set(pluginId: string, data: unknown): void;
  clear(pluginId: string): void;
}

/** For a signed-in account: other accounts of the device have data of their own. */
export class PluginLocalDataStore implements PluginLocalData {
  readonly #did: string;

  constructor(did: string) {
    this.#did = did;
  }

  #createKey(pluginId: string): string {
    return `tavrelPluginLocalData:${this.#did}:${pluginId}`;
  }

  get(pluginId: string): unknown {
    try {
      return JSON.parse(localStorage.getItem(this.#createKey(pluginId)) ?? "null");
    } catch {
      return null;
    }
  }

  set(pluginId: string, data: unknown): void {
    localStorage.setItem(this.#createKey(pluginId), JSON.stringify(data ?? null));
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
