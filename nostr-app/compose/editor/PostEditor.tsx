import { useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { ScreenSizeContext, useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import type { WrittenDraft } from "../../services/database/records.ts";
import { resolveStuff, type Stuff } from "../../services/threads/stuff.ts";
import { loadDialogCode } from "../../ui/overlays/Dialog.tsx";
import { loadDrawerCode } from "../../ui/overlays/Drawer.tsx";
import { lazyDialog } from "../../ui/overlays/lazyDialog.tsx";
import { postDraftService } from "../drafts/postDraftService.ts";
import type { EditorWindowProps } from "./EditorWindow.tsx";
import { FirstWordsWindow } from "./FirstWords.tsx";
import { useFirstWords } from "./useFirstWords.ts";

/** With all that it is drawn with: until then somebody may be writing, and must not be interrupted. */
async function loadWindow() {
  const [{ EditorWindow }] = await Promise.all([
    import("./EditorWindow.tsx"),
    loadDialogCode(),
    loadDrawerCode(),
  ]);
  return EditorWindow;
}
const EditorWindow = lazyDialog<EditorWindowProps>(loadWindow, FirstWordsWindow);

export interface PostEditorProps {
  open: boolean;
  setOpen: (isOpen: boolean) => void;
  defaultContent?: string | undefined;
  /** What the post answers. */
  parentStuff?: Stuff | undefined;
  /** Relays of the page that opens the editor. */
  openFrom?: string[] | undefined;
  /** Makes the post a highlight of this text of the parent. */
  highlightedText?: string | undefined;
  /** The draft to go on with. */
  initialDraft?: WrittenDraft | undefined;
}

/** The window in which every post is written. Each opening begins anew. */
export function PostEditor(props: PostEditorProps) {
  const { open, setOpen } = props;
  const screenSize = useScreenSize();
  const [createdAt] = useState(() => performance.now());
  const [openings, setOpenings] = useState({ count: 0, wasOpen: false, screenSize });
  if (open !== openings.wasOpen) {
    setOpenings(
      open ? { count: openings.count + 1, wasOpen: true, screenSize } : { ...openings, wasOpen: false },
    );
  }
  if (openings.count === 0) return null;
  return (
    // A window that is made wider or narrower must not put another editor in place of this one.
    <ScreenSizeContext value={openings.screenSize}>
      <Opening
        key={openings.count}
        createdAt={createdAt}
        isOpen={open}
        onClose={() => setOpen(false)}
        {...props}
      />
    </ScreenSizeContext>
  );
}

/** What is written from one opening to the next closing, whether the window's code has come or not. */
function Opening(props: Omit<EditorWindowProps, "firstWords">) {
  const { pubkey } = useNostr();
  // Looked up once: what is saved or loaded meanwhile must not replace what somebody is writing.
  const [initialDraft] = useState(() => {
    if (props.initialDraft || props.highlightedText || !pubkey || !props.parentStuff)
      return props.initialDraft;
    return postDraftService.findDraftForParent(pubkey, props.parentStuff);
  });
  // A draft knows best what it was begun for.
  const parentStuff = initialDraft?.parentEvent ?? initialDraft?.parentEventCoordinate ?? props.parentStuff;
  const highlightedText = initialDraft?.highlightedText ?? props.highlightedText;
  const { stuffKey } = resolveStuff(parentStuff);
  const firstWords = useFirstWords(JSON.stringify([pubkey, initialDraft?.id, stuffKey, highlightedText]));
  return <EditorWindow {...props} {...{ initialDraft, parentStuff, highlightedText, firstWords }} />;
}
