import { t } from "../i18n/t.ts";
import { isSheetOpen } from "../kit/sheets/sheetStack.ts";
import { showToastNotice } from "../kit/toasts/showToastNotice.ts";
import { states } from "../state/states.ts";
import { getUnsentDraftKeys } from "../state/unsentDrafts.ts";
import { wait } from "../util/wait.ts";

const TRIES = 6;
const PAUSE_MS = 5000;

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

/** The database of a busy device may take minutes to open: whoever misses a text is told of it even then. */
export async function findDrafts(triesLeft = TRIES - 1): Promise<void> {
  try {
    if ((await getUnsentDraftKeys()).length > 0) showUnsentDrafts();
  } catch (error) {
    if (triesLeft === 0) throw error;
    await wait(PAUSE_MS);
    await findDrafts(triesLeft - 1);
  }
}
