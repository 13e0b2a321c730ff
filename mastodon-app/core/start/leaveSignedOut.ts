import { getCurrentAccount } from "../storage/accounts.ts";

/**
 * After somebody has logged out, Back can bring a page again that they had left before, as it was. What it shows is nothing for the
 * next visitor.
 */
export function leaveSignedOut(reload = () => location.reload()): void {
  window.addEventListener("pageshow", ({ persisted }) => {
    if (persisted && globalThis.__ACCOUNT__ && !getCurrentAccount()?.accessToken) reload();
  });
}
