import type { StorageKey } from "../constants/storageKeys.ts";
import type { DeviceStore } from "./deviceStore.ts";
import type { Format } from "./formats.ts";

/** A setting: read from memory, written to the device at once. */
export interface StoredValue<T> {
  get: () => T;
  set: (value: T) => void;
}

/** A value that other tabs may change, and this one follows: each change begins with the newest copy. */
export interface SharedValue<T> extends StoredValue<T> {
  change: (change: (value: T) => T) => void;
}

/** A map whose entries are set one by one; nothing removes an entry by being its value. */
export interface SharedMap<T> extends SharedValue<Record<string, T>> {
  getEntry: (name: string) => T | undefined;
  setEntry: (name: string, entry: T | undefined) => void;
}

/** Called with the key of a shared value that another tab has changed. */
export type StorageChangeListener = (key: StorageKey) => void;

export interface StoredValues {
  keep: <T>(key: StorageKey, format: Format<T>, fallback: T) => StoredValue<T>;
  share: <T>(key: StorageKey, format: Format<T>, fallback: () => T) => SharedValue<T>;
  shareMap: <T>(key: StorageKey, format: Format<Record<string, T>>) => SharedMap<T>;
  /** Returns what ends the listening. */
  listenChanges: (listener: StorageChangeListener) => () => void;
  /** Tells the listeners of a change that came another way. */
  announce: StorageChangeListener;
}

export function createStoredValues(device: DeviceStore): StoredValues {
  const followed = new Map<StorageKey, () => void>();
  const listeners = new Set<StorageChangeListener>();

  function save(key: StorageKey, text: string | null): void {
    if (text === null) device.remove(key);
    else device.write(key, text);
  }

  function load<T>(key: StorageKey, { read }: Format<T>): T | undefined {
    const text = device.read(key);
    return text === null ? undefined : read(text);
  }

  function share<T>(key: StorageKey, format: Format<T>, fallback: () => T): SharedValue<T> {
    let value = load(key, format) ?? fallback();
    const set = (next: T) => {
      value = next;
      save(key, format.write(next));
    };
    followed.set(key, () => {
      value = load(key, format) ?? fallback();
    });
    return {
      get: () => value,
      set,
      change: (change) => {
        // Without a readable copy what this tab knows goes on.
        const newest = device.read(key) === null ? fallback() : (load(key, format) ?? value);
        set(change(newest));
      },
    };
  }

  function shareMap<T>(key: StorageKey, format: Format<Record<string, T>>): SharedMap<T> {
    const map = share(key, format, (): Record<string, T> => ({}));
    return {
      ...map,
      getEntry: (name) => (Object.hasOwn(map.get(), name) ? map.get()[name] : undefined),
      setEntry: (name, entry) =>
        map.change((entries) => {
          const changed = { ...entries };
          if (entry === undefined) delete changed[name];
          else changed[name] = entry;
          return changed;
        }),
    };
  }

  function announce(key: StorageKey): void {
    for (const listener of listeners) listener(key);
  }

  device.listen((changedKey) => {
    for (const [key, reload] of followed) {
      if (changedKey !== null && changedKey !== key) continue;
      reload();
      announce(key);
    }
  });

  return {
    keep: (key, format, fallback) => {
      let value = load(key, format) ?? fallback;
      return {
        get: () => value,
        set: (next) => {
          value = next;
          save(key, format.write(next));
        },
      };
    },
    share,
    shareMap,
    listenChanges: (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    announce,
  };
}
