import { type ReactNode, useRef, useState } from "react";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { toast } from "../../providers/toast.ts";
import { toNote } from "../../services/links.ts";
import type { Stuff } from "../../services/threads/stuff.ts";
import { getErrorMessages } from "../../services/util/getErrorMessages.ts";
import { AfterPress } from "../../ui/AfterPress.tsx";
import { ScrollArea } from "../../ui/controls/ScrollArea.tsx";
import { lazyPage } from "../../ui/navigation/lazyPage.tsx";
import { useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import { Dialog, DialogContent, DialogTitle } from "../../ui/overlays/Dialog.tsx";
import { Drawer, DrawerContent, DrawerTitle } from "../../ui/overlays/Drawer.tsx";
import { useDraftBox } from "../drafts/DraftBoxContext.ts";
import { DraftsButton } from "../drafts/DraftsButton.tsx";
import { postDraftService } from "../drafts/postDraftService.ts";
import type { ComposerBodyProps, ComposerHandle } from "./ComposerBody.tsx";
import { FirstWords } from "./FirstWords.tsx";
import { fitAboveKeyboard } from "./fitAboveKeyboard.ts";
import { loadComposerBody } from "./loadComposerBody.ts";
import type { PostEditorProps } from "./PostEditor.tsx";
import { SaveDraftPrompt } from "./SaveDraftPrompt.tsx";
import { suggestionPopupController } from "./suggestionPopupController.ts";
import type { FirstWordsState } from "./useFirstWords.ts";
import "./EditorWindow.css";

/** What opens the editor can still send a press beside it. */
const SETTLING_MS = 500;

const NO_RELAYS: string[] = [];

const ComposerBody = lazyPage<ComposerBodyProps>(loadComposerBody, FirstWords);

/** What the user wants to do next; it gets the id of the draft that was saved, if any. */
type NextAction = (savedId?: string) => void;

/** Lets nobody leave with a text that isn't kept, or while files are on their way, unless they want to. */
function useLeaveGuard() {
  const composer = useRef<ComposerHandle>(null);
  const [nextAction, setNextAction] = useState<{ run: NextAction } | null>(null);
  const [isSaving, setIsSaving] = useState(false);
  const [isUploading, setIsUploading] = useState(false);

  async function saveAndRun(run: NextAction): Promise<void> {
    setIsSaving(true);
    try {
      const saved = await composer.current?.saveDraft();
      setNextAction(null);
      run(saved?.id);
    } catch (error) {
      // Leaving without saving stays possible, also where the device keeps nothing more.
      setNextAction({ run });
      toast.error(getErrorMessages(error).join("\n"));
    }
    setIsSaving(false);
  }
  function discardAndRun(run: NextAction): void {
    composer.current?.discard();
    setNextAction(null);
    run();
  }
  return {
    composer,
    setIsUploading,
    guard(run: NextAction): void {
      // The user is leaving already.
      if (isSaving) return;
      suggestionPopupController.closeSuggestionPopup();
      composer.current?.stopPosting();
      if (isUploading) setNextAction({ run });
      else if (composer.current?.hasPersistedDraft()) void saveAndRun(run);
      else if (composer.current?.isDirty()) setNextAction({ run });
      else discardAndRun(run);
    },
    prompt: (
      <SaveDraftPrompt
        open={nextAction !== null}
        isSaving={isSaving}
        isUploading={isUploading}
        onSave={() => nextAction && saveAndRun(nextAction.run)}
        onDiscard={() => nextAction && discardAndRun(nextAction.run)}
        onKeepEditing={() => setNextAction(null)}
      />
    ),
  };
}

export interface EditorWindowProps extends PostEditorProps {
  /** When the client began to wait for somebody who writes. */
  createdAt: number;
  isOpen: boolean;
  onClose: () => void;
  firstWords: FirstWordsState;
}

export function EditorWindow(props: EditorWindowProps) {
  const { isOpen: open, setOpen, onClose: close, createdAt, firstWords } = props;
  const { initialDraft, parentStuff, highlightedText } = props;
  const t = useMessages();
  const { isSmallScreen } = useScreenSize();
  const { push } = useSecondaryPage();
  const { openDraftBox, startEditingDraft } = useDraftBox();
  const { composer, setIsUploading, guard, prompt } = useLeaveGuard();

  function handleOpenChange(isOpen: boolean) {
    // An overlay reports its closing once more afterwards.
    if (isOpen || !open || performance.now() - createdAt < SETTLING_MS) return;
    guard(close);
  }
  const handleOpenDrafts = () =>
    guard((savedId) => {
      close();
      openDraftBox("draft", () => {
        const saved = savedId === undefined ? undefined : postDraftService.get(savedId);
        if (saved?.status === "draft") startEditingDraft(saved);
        else setOpen(true);
      });
    });
  function handleEscape(event: KeyboardEvent) {
    if (!suggestionPopupController.isSuggestionPopupOpen) return;
    event.preventDefault();
    suggestionPopupController.closeSuggestionPopup();
  }

  const body = (
    <AfterPress placeholder={<FirstWords firstWords={firstWords} />}>
      <ComposerBody
        ref={composer}
        isOpen={open}
        firstWords={firstWords}
        defaultContent={initialDraft?.defaultContent ?? props.defaultContent ?? ""}
        parentStuff={parentStuff}
        openFrom={initialDraft?.openFrom ?? props.openFrom ?? NO_RELAYS}
        highlightedText={highlightedText}
        initialDraft={initialDraft}
        close={close}
        requestClose={() => guard(close)}
        onUploadingChange={setIsUploading}
        onOpenDrafts={handleOpenDrafts}
        onParentClick={(parent) =>
          guard(() => {
            close();
            push(toNote(parent));
          })
        }
      />
    </AfterPress>
  );
  const shownTitle = highlightedText ? t("Create Highlight") : <PostEditorTitle parentStuff={parentStuff} />;
  if (isSmallScreen) {
    const title = t(highlightedText ? "Create Highlight" : "New Note");
    return (
      <Drawer open={open} onOpenChange={handleOpenChange}>
        <DrawerContent title={title} className="post-editor-drawer" hasField onEscapeKeyDown={handleEscape}>
          <div ref={fitAboveKeyboard} className="post-editor-page">
            <DrawerTitle className="post-editor-title" saysMore={Boolean(parentStuff && !highlightedText)}>
              {shownTitle}
            </DrawerTitle>
            {body}
          </div>
        </DrawerContent>
        {prompt}
      </Drawer>
    );
  }
  return (
    <Dialog open={open} onOpenChange={handleOpenChange}>
      <DialogContent
        withoutClose
        className="post-editor-dialog"
        onEscapeKeyDown={handleEscape}
        onOpenAutoFocus={(event) => event.preventDefault()}
      >
        <ScrollArea className="post-editor-scroll">
          <header className="post-editor-head">
            <DialogTitle className="post-editor-title">{shownTitle}</DialogTitle>
            <DraftsButton onClick={handleOpenDrafts} />
          </header>
          {body}
        </ScrollArea>
      </DialogContent>
      {prompt}
    </Dialog>
  );
}

function PostEditorTitle({ parentStuff }: { parentStuff: Stuff | undefined }): ReactNode {
  const t = useMessages();
  if (!parentStuff) return t("New Note");
  return (
    <>
      {t("Reply to")}{" "}
      {typeof parentStuff === "string" && <span className="post-editor-target">{parentStuff}</span>}
    </>
  );
}
