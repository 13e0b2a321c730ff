import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { hasJustComeOnline } from "./online.ts";

/**
 * Runs an import of code that comes when it is first needed, and fails in words. Browsers remember a module that could
 * not be fetched until the page is loaded anew, so without a network nothing is tried, and with one that has just come
 * back something else goes first.
 */
export async function fetchCode<T>(load: () => Promise<T>): Promise<T> {
  try {
    if (globalThis.navigator?.onLine === false) throw new Error("The device is offline");
    if (hasJustComeOnline()) await fetch(location.origin, { method: "HEAD", cache: "no-store" });
    return await load();
  } catch (cause) {
    throw new Error(lookupMessage("Try again later or check your connection"), { cause });
  }
}
