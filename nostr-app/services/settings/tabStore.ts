import { createDeviceStore } from "./deviceStore.ts";

function findTabStorage(): Storage | undefined {
  try {
    return globalThis.sessionStorage;
  } catch {
    return undefined;
  }
}

/**
 * What was typed and isn't sent or saved yet, and who is logged in here: it outlives the page, which phones put away when
 * they need the memory.
 */
export const tabStore = createDeviceStore(findTabStorage());
