import { clientApi } from "../api/clients.ts";
import { nullIfMissing } from "../api/isMissing.ts";
import { isSheetOpen } from "../kit/sheets/sheetStack.ts";
import { states } from "../state/states.ts";
import { getQuotedStatus } from "../state/statuses.ts";
import { takeInterruptedEdits } from "../state/unsentDrafts.ts";

/**
 * An edit during which the page has ended goes on: of edits there are no drafts that would lead to the text. It waits
 * minimised when somebody has begun something else by now.
 */
export async function resumeEdit(): Promise<void> {
  if (states.showCompose) return;
  for (const id of await takeInterruptedEdits()) {
    const editStatus = await nullIfMissing(clientApi().masto.v1.statuses.$select(id).fetch());
    if (states.showCompose) return;
    if (!editStatus) continue;
    const isBusy = isSheetOpen() || document.activeElement?.matches("input, textarea");
    states.composerState.minimized = Boolean(isBusy);
    states.showCompose = { editStatus, isResumed: true, quoteStatus: getQuotedStatus(editStatus) };
  }
}
