import { type ReactNode, useEffect, useMemo, useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import { type DraftBox, DraftBoxContext } from "./DraftBoxContext.ts";
import { postDraftService } from "./postDraftService.ts";
import { hideFailures, showFailures, showRun } from "./publishingToasts.ts";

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

/** The box of drafts and failed posts, and what tells how each post fares. */
export function DraftBoxProvider({ children }: { children: ReactNode }) {
  const { pubkey } = useNostr();
  const getPubkey = useLatest(pubkey);
  const [shown, setShown] = useState<Shown>({
    open: false,
    activeTab: "draft",
    editingDraft: null,
    canGoBack: false,
  });
  const [actions] = useState(() => createActions((changes) => setShown((all) => ({ ...all, ...changes }))));

  useEffect(() => actions.dispose, [actions]);
  useEffect(() => {
    return postDraftService.listenRuns((run) => {
      if (!run.isSilent) void showRun(run, actions.openDraftBox, getPubkey);
    });
  }, [actions, getPubkey]);
  useEffect(() => {
    if (!pubkey) return;
    let isLoggedIn = true;
    const tellFailures = () => {
      if (isLoggedIn) showFailures(pubkey, actions.openDraftBox);
    };
    const stopListening = postDraftService.listenRuns(({ isSilent, promise }) => {
      if (isSilent) promise.catch(tellFailures);
    });
    void postDraftService.resumePending(pubkey).then(tellFailures);
    return () => {
      isLoggedIn = false;
      stopListening();
      hideFailures(pubkey);
    };
  }, [pubkey, actions]);

  const box = useMemo(() => ({ ...shown, ...actions }), [shown, actions]);
  return <DraftBoxContext value={box}>{children}</DraftBoxContext>;
}
