import { safeHref } from "../../core/content/safeHref.ts";
import { t } from "../../core/i18n/t.ts";
import { hideAllModals, states } from "../../core/state/states.ts";

/** Whether a scanned text is the address of a page; codes also hold networks, mail addresses and words. */
export const isValidURL = (text: string): boolean => safeHref(text) !== undefined;

/** Reads a profile's address with the camera, and opens it in the client. */
export function openProfileQrScanner(): void {
  states.showQrScannerModal = {
    checkValidity: isValidURL,
    actionableText: t("View profile"),
    onClose(result) {
      if (!result?.text) return;
      hideAllModals();
      location.hash = `/${result.text}`;
    },
  };
}
