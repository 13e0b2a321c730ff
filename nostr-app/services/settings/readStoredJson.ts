import type { StorageKey } from "../constants/storageKeys.ts";

// For the scripts that stand in the page itself, before the settings' own code is there.

function readJson(readText: () => string | null): unknown {
  try {
    return JSON.parse(readText() ?? "null");
  } catch {
    return null;
  }
}

export const readStoredJson = (key: StorageKey | "lastScreen" | `tabCopy ${string}`): unknown =>
  readJson(() => localStorage.getItem(key));

/** Who will be logged in here, as the settings choose it: this tab's account while it is listed, else the device's. */
export function readCurrentPointer(): { pubkey?: unknown; signerType?: unknown } {
  const ofTab = Object(readJson(() => sessionStorage.getItem("currentAccount" satisfies StorageKey)));
  const accounts = readStoredJson("accounts");
  const isListed =
    Array.isArray(accounts) &&
    accounts.map(Object).some((one) => one.pubkey === ofTab.pubkey && one.signerType === ofTab.signerType);
  return isListed ? ofTab : Object(readStoredJson("currentAccount"));
}
