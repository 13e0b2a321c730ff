import { lookupMessage } from "../../i18n/lookupMessage.ts";

/**
 * Runs an import of code that comes when it is first needed, and fails in words. Browsers remember a module that could
 * not be fetched until the page is loaded anew, so without a network nothing is tried.
 */
export async function fetchCode<T>(load: () => Promise<T>): Promise<T> {
  try {
    if (globalThis.navigator?.onLine === false) throw new Error("The device is offline");
    return await load();
  } catch (cause) {
    throw new Error(lookupMessage("Try again later or check your connection"), { cause });
  }
}
