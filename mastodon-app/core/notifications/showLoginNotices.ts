import { watchPageLogin } from "../api/pageLogin.ts";
import { t } from "../i18n/t.ts";
import { showToastNotice, type ToastHandle } from "../kit/toasts/showToastNotice.ts";
import { getCurrentAccount } from "../storage/accounts.ts";
import { getClientAddress } from "../util/clientAddress.ts";

/**
 * Says so when the page's account has been signed out elsewhere. Everything on the page stays, also what is being
 * written; it goes on once the account has signed in again in the tab that a press opens. Each page of the client
 * starts this once.
 */
export function showLoginNotices(): void {
  let notice: ToastHandle | undefined;
  watchPageLogin((isRequired) => {
    notice?.hideToast();
    notice = isRequired
      ? showToastNotice({ text: t("Login required."), duration: -1, onClick: openLogin })
      : undefined;
  });
}

function openLogin(): void {
  const server = getCurrentAccount()?.instanceURL ?? "";
  const address = getClientAddress();
  address.hash = `/login?instance=${encodeURIComponent(server)}`;
  open(address, "_blank", "noopener");
}
