import { type ReactNode, useEffect, useMemo, useState } from "react";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { toast } from "../../providers/toast.ts";
import { getErrorMessages } from "../../services/util/getErrorMessages.ts";
import { type DraftBox, DraftBoxContext } from "./DraftBoxContext.ts";
import type { PublishingRun } from "./outbox.ts";
import { postDraftService } from "./postDraftService.ts";

/** The box has gone from the screen by then. */
const FOLLOW_UP_DELAY_MS = 200;

type Shown = Pick<DraftBox, "open" | "activeTab" | "editingDraft" | "canGoBack">;

/** What the box does. A step that follows its closing is dropped when the box opens again before. */
function createActions(
  change: (changes: Partial<Shown>) => void,
): Omit<DraftBox, keyof Shown> & { dispose: () => void } {
  let backAction: (() => void) | undefined;
  let followUp: ReturnType<typeof setTimeout> | undefined;

  function closeDraftBox(): void {
    backAction = undefined;
    change({ open: false, canGoBack: false });
  }
  function closeAndThen(step: () => void): void {
    closeDraftBox();
    clearTimeout(followUp);
    followUp = setTimeout(step, FOLLOW_UP_DELAY_MS);
  }
  return {
    openDraftBox(tab = "draft", goBack) {
      clearTimeout(followUp);
      backAction = goBack;
      change({ open: true, activeTab: tab, canGoBack: goBack !== undefined });
    },
    showTab: (activeTab) => change({ activeTab }),
    closeDraftBox,
    goBack() {
      const step = backAction;
      closeAndThen(() => step?.());
    },
    startEditingDraft: (draft) => closeAndThen(() => change({ editingDraft: draft })),
    finishEditingDraft: () => change({ editingDraft: null }),
    dispose: () => clearTimeout(followUp),
  };
}

type ToastId = ReturnType<typeof toast.loading>;

/** What says that a post has failed, by the post: it tells of the next attempt, too. */
const failureToasts = new Map<string, ToastId>();
/** Takes the failure from a toast. */
const PLAIN = { description: undefined, duration: undefined, closeButton: undefined, action: undefined };

/** Relays may show a post later that they have not answered for. */
function awaitLateSuccess(id: string, toastId: ToastId): void {
  const stop = postDraftService.listen(() => {
    if (postDraftService.get(id)) return;
    stop();
    failureToasts.delete(id);
    if (postDraftService.isSent(id))
      toast.success(lookupMessage("Post successful"), { ...PLAIN, id: toastId });
  });
}

/** Goes with a post from the press of the button to the relays. */
async function showRun(
  { id, promise }: PublishingRun,
  openDraftBox: DraftBox["openDraftBox"],
): Promise<void> {
  const toastId = toast.loading(lookupMessage("Sending..."), { ...PLAIN, id: failureToasts.get(id) });
  try {
    await promise;
    toast.success(lookupMessage("Post successful"), { ...PLAIN, id: toastId });
  } catch (error) {
    // A post that could not even be signed is still a draft, and says nowhere else what was wrong.
    const isUnsigned = postDraftService.get(id)?.status !== "failed";
    toast.error(lookupMessage("Failed to post"), {
      id: toastId,
      description: isUnsigned
        ? getErrorMessages(error).join("\n")
        : lookupMessage('It waits until you press "Retry".'),
      duration: Number.POSITIVE_INFINITY,
      closeButton: true,
      action: {
        label: lookupMessage("Open drafts"),
        onClick: () => openDraftBox(postDraftService.get(id)?.status === "draft" ? "draft" : "failed"),
      },
    });
    failureToasts.set(id, toastId);
    awaitLateSuccess(id, toastId);
  }
}

/** The box of drafts and failed posts, and what tells how each post fares. */
export function DraftBoxProvider({ children }: { children: ReactNode }) {
  const { pubkey } = useNostr();
  const [shown, setShown] = useState<Shown>({
    open: false,
    activeTab: "draft",
    editingDraft: null,
    canGoBack: false,
  });
  const [actions] = useState(() => createActions((changes) => setShown((all) => ({ ...all, ...changes }))));

  useEffect(() => actions.dispose, [actions]);
  useEffect(() => postDraftService.listenRuns((run) => showRun(run, actions.openDraftBox)), [actions]);
  useEffect(() => {
    if (pubkey) void postDraftService.resumePending(pubkey);
  }, [pubkey]);

  const box = useMemo(() => ({ ...shown, ...actions }), [shown, actions]);
  return <DraftBoxContext value={box}>{children}</DraftBoxContext>;
}
