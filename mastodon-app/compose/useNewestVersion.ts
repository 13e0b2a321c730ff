import { useEffect } from "preact/hooks";
import { showUnsentDrafts } from "../core/shell/offerDrafts.ts";
import type { ComposeProps } from "../core/start/sheets.ts";
import type { ComposeRequest } from "../core/state/sheetRequests.ts";
import { states } from "../core/state/states.ts";
import { db } from "../core/storage/databases.ts";
import { getDraftKey } from "./drafts/DraftKeeper.ts";
import { fetchFiles, isDraftRecord } from "./drafts/reopenDraft.ts";
import type { ComposeForm } from "./form/ComposeForm.ts";
import type { OpenComposer } from "./useComposerLife.ts";

/** What another page has made of this form's post; nothing when it quotes another one by now, which has to be fetched. */
async function readNewest({ request, activeQuote, uid }: ComposeForm): Promise<ComposeRequest | null> {
  // Its composer finds the text by itself.
  if (request.editStatus) return { ...request, draftStatus: null };
  const key = getDraftKey(uid);
  const record = await db.drafts.get(key);
  if (!isDraftRecord(record) || record.quote?.id !== activeQuote?.id) return null;
  const { draftStatus } = record;
  return {
    ...request,
    quoteStatus: activeQuote,
    draftStatus: { ...draftStatus, mediaAttachments: await fetchFiles(key, draftStatus) },
  };
}

/**
 * Safari's Back brings a page again as it was left. When another one has sent the text since, its composer closes; when another
 * one has gone on with it, it gives way to one with the newest text.
 */
export function useNewestVersion(
  { form, keeper, isOpen, end }: OpenComposer,
  onClose: ComposeProps["onClose"],
  beginAnew: (request: ComposeRequest) => void,
): void {
  useEffect(() => {
    async function catchUp({ persisted }: PageTransitionEvent) {
      const before = form.state.status;
      const fate = persisted ? await keeper.learnFate().catch(() => "unchanged") : "unchanged";
      if (fate === "unchanged" || !isOpen()) return;
      keeper.giveWay();
      const { minimized } = states.composerState;
      const newest = fate === "changed" ? await readNewest(form).catch(() => null) : null;
      const { status } = form.state;
      end();
      if (newest) {
        // Somebody was quicker than the database.
        const draft = status === before ? null : newest.draftStatus;
        if (draft) draft.status = [draft.status, status].join("\n\n");
        states.composerState.minimized = minimized;
        beginAnew(newest);
      } else {
        onClose();
        if (fate === "changed") showUnsentDrafts();
      }
    }
    addEventListener("pageshow", catchUp);
    return () => removeEventListener("pageshow", catchUp);
  }, []);
}
