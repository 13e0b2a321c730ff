import { t } from "../i18n/t.ts";
import { isSheetOpen } from "../kit/sheets/sheetStack.ts";
import { showToastNotice } from "../kit/toasts/showToastNotice.ts";
import { states } from "../state/states.ts";

/** Says that there are drafts, and leads to them. */
export function offerDrafts(): void {
  showToastNotice({
    text: t("Unsent drafts"),
    onClick(toast) {
      toast.hideToast();
      states.showDrafts = true;
    },
  });
}

/** Shows the drafts, unless somebody has begun something else by now: that isn't covered while they type. */
export function showUnsentDrafts(): void {
  if (states.showDrafts) return;
  if (isSheetOpen() || document.activeElement?.matches("input, textarea")) offerDrafts();
  else states.showDrafts = true;
}
