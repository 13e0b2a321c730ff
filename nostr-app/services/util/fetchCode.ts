import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { hasJustComeOnline } from "./online.ts";

/**
 * Runs an import of code that comes when it is first needed, and fails in words. Browsers remember a module that could
 * not be fetched until the page is loaded anew, so without a network, and with one that has just come back, something
 * else goes first: the client's files may lie on the device itself.
 */
export async function fetchCode<T>(load: () => Promise<T>): Promise<T> {
  try {
    const isInDoubt = globalThis.navigator?.onLine === false || hasJustComeOnline();
    if (isInDoubt) await fetch("/", { method: "HEAD", cache: "no-store" });
    return await load();
  } catch (cause) {
    throw new Error(lookupMessage("Try again later or check your connection"), { cause });
  }
}
