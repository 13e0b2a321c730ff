import { StorageKey } from "../../services/constants/storageKeys.ts";
import { createDeviceStore } from "../../services/settings/deviceStore.ts";
import { tabStore } from "../../services/settings/tabStore.ts";

const device = createDeviceStore();
const describeAccounts = () =>
  JSON.stringify([tabStore.read(StorageKey.CURRENT_ACCOUNT), device.read(StorageKey.ACCOUNTS)]);

/**
 * Back can bring a page again as it was left, and Safari doesn't tell it what other pages have changed meanwhile. When somebody
 * has logged in or out, it is loaded anew: what it shows, and signs with, may be nobody's here any more.
 */
export function leaveFormerAccount(reload = () => location.reload()): void {
  let left = "";
  window.addEventListener("pagehide", () => {
    left = describeAccounts();
  });
  window.addEventListener("pageshow", ({ persisted }) => {
    if (!persisted || describeAccounts() === left) return;
    document.body.hidden = true;
    reload();
  });
}
