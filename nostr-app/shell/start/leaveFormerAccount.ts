import { StorageKey } from "../../services/constants/storageKeys.ts";
import { createDeviceStore } from "../../services/settings/deviceStore.ts";
import { ENCRYPTED_SECRETS_KEY } from "../../services/settings/encryptedSecrets.ts";
import { tabStore } from "../../services/settings/tabStore.ts";

const device = createDeviceStore();
const describeAccounts = () =>
  JSON.stringify([
    tabStore.read(StorageKey.CURRENT_ACCOUNT),
    ...[StorageKey.ACCOUNTS, ENCRYPTED_SECRETS_KEY].map(device.read),
  ]);

/**
 * Back can bring a page again as it was left, and Safari doesn't tell it what other pages have changed meanwhile. When somebody
 * has logged in or out, or changed a key or the wallet, it is loaded anew: what it shows, signs and pays with may be
 * nobody's here any more.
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
