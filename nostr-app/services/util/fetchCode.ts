import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { goOnAfterLeaving } from "./leftPage.ts";
import { hasJustComeOnline } from "./online.ts";

/** Imports whose code is there, whatever becomes of the network. */
const arrived = new WeakSet<() => Promise<unknown>>();

/**
 * Runs an import of code that comes when it is first needed, and fails in words. Browsers remember a module that could
 * not be fetched until the page is loaded anew, so without a network, and with one that has just come back, something
 * else goes first: the client's files may lie on the device itself.
 */
export async function fetchCode<T>(load: () => Promise<T>): Promise<T> {
  try {
    const isInDoubt = globalThis.navigator?.onLine === false || hasJustComeOnline();
    if (isInDoubt && !arrived.has(load)) await fetch("/", { method: "HEAD", cache: "no-store" });
    const code = await goOnAfterLeaving(load);
    arrived.add(load);
    return code;
  } catch (cause) {
    throw new Error(lookupMessage("Try again later or check your connection"), { cause });
  }
}
