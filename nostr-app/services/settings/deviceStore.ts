/** The part of the browser's key-value store that settings need. */
export type KeyValueStore = Pick<Storage, "getItem" | "setItem" | "removeItem">;

/**
 * The device's key-value store as the settings use it: it never fails. What the device refuses (it may be full, or
 * forbid everything) counts for this page all the same.
 */
export interface DeviceStore {
  read: (key: string) => string | null;
  write: (key: string, text: string) => void;
  remove: (key: string) => void;
  /** Calls the listener with each key that another tab has changed, or with null when it has cleared the store. */
  listen: (listener: (key: string | null) => void) => void;
}

export function findBrowserStorage(): Storage | undefined {
  try {
    return globalThis.localStorage;
  } catch {
    return undefined;
  }
}

export function createDeviceStore(storage: KeyValueStore | undefined = findBrowserStorage()): DeviceStore {
  const refused = new Map<string, string | null>();

  function change(key: string, text: string | null): void {
    try {
      if (!storage) throw new Error("This page has no key-value store");
      if (text === null) storage.removeItem(key);
      else storage.setItem(key, text);
      refused.delete(key);
    } catch (error) {
      refused.set(key, text);
      if (storage) console.warn("[storage] the device refused to keep a setting:", key, error);
    }
  }

  return {
    read: (key) => {
      const kept = refused.get(key);
      if (kept !== undefined) return kept;
      try {
        return storage?.getItem(key) ?? null;
      } catch {
        return null;
      }
    },
    write: change,
    remove: (key) => change(key, null),
    listen: (listener) => {
      globalThis.window?.addEventListener("storage", ({ storageArea, key }) => {
        if (storageArea !== storage) return;
        if (key === null) refused.clear();
        else refused.delete(key);
        listener(key);
      });
    },
  };
}
