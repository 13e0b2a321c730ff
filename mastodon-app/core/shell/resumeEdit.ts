import { clientApi } from "../api/clients.ts";
import { nullIfMissing } from "../api/isMissing.ts";
import { t } from "../i18n/t.ts";
import { isSheetOpen } from "../kit/sheets/sheetStack.ts";
import { states } from "../state/states.ts";
import { getQuotedStatus } from "../state/statuses.ts";
import { keepLostEdit, takeInterruptedEdits } from "../state/unsentDrafts.ts";
import { showUnsentDrafts } from "./offerDrafts.ts";

/**
 * An edit during which the page has ended goes on: of edits there are no drafts that would lead to the text. It waits
 * minimised when somebody has begun something else by now. When its post was deleted meanwhile, its words are found among
 * the drafts.
 */
export async function resumeEdit(): Promise<void> {
  if (states.showCompose) return;
  for (const id of await takeInterruptedEdits()) {
    const editStatus = await nullIfMissing(clientApi().masto.v1.statuses.$select(id).fetch());
    if (!editStatus) {
      await keepLostEdit(id);
      alert(t("Unable to load post."));
      showUnsentDrafts();
      continue;
    }
    if (states.showCompose) return;
    const isBusy = isSheetOpen() || document.activeElement?.matches("input, textarea");
    states.composerState.minimized = Boolean(isBusy);
    states.showCompose = { editStatus, isResumed: true, quoteStatus: getQuotedStatus(editStatus) };
  }
}
