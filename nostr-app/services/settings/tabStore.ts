import { createDeviceStore, type KeyValueStore } from "./deviceStore.ts";
import { copyTab, followCopy } from "./tabCopy.ts";

/** Session storage that outlives the browser. */
function findTabStorage(): KeyValueStore | undefined {
  try {
    const { sessionStorage } = globalThis;
    window.addEventListener("storage", followCopy);
    // Something may lie there from a time when nobody made copies.
    copyTab();
    return {
      getItem: (key) => sessionStorage.getItem(key),
      setItem(key, text) {
        sessionStorage.setItem(key, text);
        copyTab();
      },
      removeItem(key) {
        sessionStorage.removeItem(key);
        copyTab();
      },
    };
  } catch {
    return undefined;
  }
}

/**
 * What was typed and isn't sent or saved yet, and who is logged in here: it outlives the page and the browser, which phones
 * put away when they need the memory. A key that names its writer has that public key before any other.
 */
export const tabStore = createDeviceStore(findTabStorage());
