import type { StorageKey } from "../constants/storageKeys.ts";

/** For the scripts that stand in the page itself, before the settings' own code is there. */
export function readStoredJson(key: StorageKey | "lastScreen"): unknown {
  try {
    return JSON.parse(localStorage.getItem(key) ?? "null");
  } catch {
    return null;
  }
}
