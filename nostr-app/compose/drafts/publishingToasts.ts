import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { toast } from "../../providers/toast.ts";
import type { PostDraft } from "../../services/database/records.ts";
import { getErrorMessages } from "../../services/util/getErrorMessages.ts";
import type { DraftBox } from "./DraftBoxContext.ts";
import type { PublishingRun } from "./outbox.ts";
import { postDraftService } from "./postDraftService.ts";

type ToastId = ReturnType<typeof toast.loading>;
type OpenDraftBox = DraftBox["openDraftBox"];

/** What says that a post has failed, by the post: it tells of the next attempt, too. */
const failureToasts = new Map<string, ToastId>();
/** Takes the failure from a toast. */
const PLAIN = {
  description: undefined,
  duration: undefined,
  closeButton: undefined,
  action: undefined,
  onDismiss: undefined,
};

/** Failed posts whose notice nobody has closed. */
const isUnnoticed = (entry: PostDraft | undefined) => entry?.status === "failed" && !entry.isFailureKnown;

/** Goes on with what changes without this page's doing: relays may show a post later that they have not answered for. */
function followPost(id: string, toastId: ToastId): void {
  const stop = postDraftService.listen(() => {
    const entry = postDraftService.get(id);
    const isShown = failureToasts.get(id) === toastId;
    if (isShown && entry && (entry.status !== "failed" || isUnnoticed(entry))) return;
    stop();
    if (!isShown) return;
    failureToasts.delete(id);
    if (postDraftService.isSent(id))
      toast.success(lookupMessage("Post successful"), { ...PLAIN, id: toastId });
    else toast.dismiss(toastId);
  });
}

/** Whoever closes a notice knows of all posts that have none of their own. */
function closeFailure(id: string): void {
  const entry = postDraftService.get(id);
  if (!entry) return;
  for (const { id: otherId } of postDraftService.list(entry.pubkey, "failed")) {
    if (otherId === id || !failureToasts.has(otherId)) void postDraftService.setFailureKnown(otherId);
  }
}

/** Stays until the post is sent or discarded, or somebody closes it. `reason` is for what says nowhere else what was wrong. */
function showFailure(id: string, openDraftBox: OpenDraftBox, reason?: string, shownId?: ToastId): void {
  const toastId = toast.error(lookupMessage("Failed to post"), {
    id: shownId ?? failureToasts.get(id),
    description: reason ?? lookupMessage('It waits until you press "Retry".'),
    duration: Number.POSITIVE_INFINITY,
    closeButton: true,
    action: {
      label: lookupMessage("Open drafts"),
      onClick: () => openDraftBox(postDraftService.get(id)?.status === "draft" ? "draft" : "failed"),
    },
    onDismiss: () => failureToasts.get(id) === toastId && closeFailure(id),
  });
  failureToasts.set(id, toastId);
  followPost(id, toastId);
}

/** Goes with a post from the press of the button to the relays. */
export async function showRun(
  { id, promise }: PublishingRun,
  openDraftBox: OpenDraftBox,
  getPubkey: () => string | null,
): Promise<void> {
  const toastId = toast.loading(lookupMessage("Sending..."), { ...PLAIN, id: failureToasts.get(id) });
  try {
    await promise;
    toast.success(lookupMessage("Post successful"), { ...PLAIN, id: toastId });
  } catch (error) {
    const entry = postDraftService.get(id);
    // A post that could not even be signed is still a draft.
    const isUnsigned = entry?.status !== "failed";
    if (!isUnsigned && entry.pubkey !== getPubkey()) {
      // It lies in another box than that of whoever is logged in now. Its writer learns of it on their return.
      failureToasts.delete(id);
      toast.dismiss(toastId);
      return;
    }
    showFailure(id, openDraftBox, isUnsigned ? getErrorMessages(error).join("\n") : undefined, toastId);
  }
}

/** Says that posts have failed while nobody was told, or on an earlier page: one notice for all, since they lie in one box. */
export function showFailures(pubkey: string, openDraftBox: OpenDraftBox): void {
  const unnoticed = postDraftService.list(pubkey, "failed").filter(isUnnoticed);
  const [latest] = unnoticed;
  if (latest && !unnoticed.some(({ id }) => failureToasts.has(id))) showFailure(latest.id, openDraftBox);
}

/** The next account has another box. */
export function hideFailures(pubkey: string): void {
  for (const [id, toastId] of failureToasts) {
    const entry = postDraftService.get(id);
    if (entry?.pubkey !== pubkey || entry.status !== "failed") continue;
    failureToasts.delete(id);
    toast.dismiss(toastId);
  }
}
