import { attempt } from "../util/attempt.ts";

/**
 * Texts and JSON values by key. A storage that is switched off, full or damaged gives null and takes nothing; it
 * never throws.
 */
export interface KeyValueStorage {
  get(key: string): string | null;
  /** Null also for what is no JSON. With a check, also for what it doesn't accept. */
  getJSON(key: string): unknown;
  getJSON<Value>(key: string, isValid: (value: unknown) => value is Value): Value | null;
  set(key: string, text: string): void;
  setJSON(key: string, value: unknown): void;
  del(key: string): void;
}

/**
 * @param getPlatformStorage may throw, as the platform does when the user has switched its storage off.
 * @param onChange hears of each key whose text was set or deleted.
 */
export function createKeyValueStorage(
  getPlatformStorage: () => Storage,
  onChange?: (key: string) => void,
): KeyValueStorage {
  const get = (key: string) => attempt(() => getPlatformStorage().getItem(key));
  const set = (key: string, text: string) => {
    attempt(() => getPlatformStorage().setItem(key, text));
    onChange?.(key);
  };
  return {
    get,
    set,
    getJSON(key: string, isValid?: (value: unknown) => boolean) {
      const value: unknown = attempt(() => JSON.parse(get(key) ?? "null"));
      return isValid && !isValid(value) ? null : value;
    },
    setJSON: (key, value) => set(key, JSON.stringify(value)),
    del(key) {
      attempt(() => getPlatformStorage().removeItem(key));
      onChange?.(key);
    },
  };
}

export const local = createKeyValueStorage(() => localStorage);
export const session = createKeyValueStorage(() => sessionStorage);
