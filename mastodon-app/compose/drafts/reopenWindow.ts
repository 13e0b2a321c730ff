import { clientApi } from "../../core/api/clients.ts";
import { t } from "../../core/i18n/t.ts";
import type { HeldPost } from "../../core/shell/heldPost.ts";
import type { ComposeDraft, ComposeRequest } from "../../core/state/sheetRequests.ts";
import { getQuotedStatus } from "../../core/state/statuses.ts";
import { getUnsentDraftKeys } from "../../core/state/unsentDrafts.ts";
import { db } from "../../core/storage/databases.ts";
import { getDraftKey, readKeptEdit } from "./DraftKeeper.ts";
import { fetchFiles, isDraftRecord } from "./reopenDraft.ts";

/** Says to the user which post of a window can't be had; without that one this would be another post. */
export class MissingPostError extends Error {
  /** What had been written so far */
  readonly draft: ComposeDraft | null;

  constructor(message: string, cause: unknown, draft: ComposeDraft | null) {
    super(message, { cause });
    this.draft = draft;
  }
}

/** What a window has written, unless another one goes on with it. */
async function findDraft({ uid, editedID }: HeldPost): Promise<ComposeDraft | null> {
  if (editedID) return readKeptEdit(editedID);
  const key = uid && getDraftKey(uid);
  if (!key || !(await getUnsentDraftKeys()).includes(key)) return null;
  const record = await db.drafts.get(key);
  return isDraftRecord(record) ? record.draftStatus : null;
}

/** What a compose window goes on with after it was loaded again. */
export async function reopenWindow(held: HeldPost): Promise<ComposeRequest> {
  const { uid, editedID, answeredID, quotedID, replyMode, opening } = held;
  const draft = await findDraft(held);

  async function fetchPost(id: string | undefined, failure: string) {
    if (!id) return undefined;
    const request = clientApi().masto.v1.statuses.$select(id);
    try {
      // Without the text of an edited post the composer would close.
      const source = id === editedID && !draft ? request.source.fetch() : null;
      const [post] = await Promise.all([request.fetch(), source]);
      return post;
    } catch (error) {
      throw new MissingPostError(failure, error, draft);
    }
  }

  const editStatus = await fetchPost(editedID, t("Unable to load post."));
  // Its composer finds the text by itself.
  if (editStatus) return { editStatus, isResumed: Boolean(draft), quoteStatus: getQuotedStatus(editStatus) };
  const [replyToStatus, quoteStatus] = await Promise.all([
    fetchPost(answeredID, t("Error fetching reply-to status!")),
    fetchPost(quotedID, t("Error fetching quoted status!")),
  ]);
  const posts = { replyToStatus, quoteStatus, replyMode };
  if (!draft || !uid) return { ...posts, ...(opening && { draftStatus: { status: opening } }) };
  const mediaAttachments = await fetchFiles(getDraftKey(uid), draft);
  return { ...posts, draftStatus: { ...draft, mediaAttachments } };
}
