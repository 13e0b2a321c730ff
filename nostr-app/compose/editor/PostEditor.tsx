import { useState } from "react";
import { ScreenSizeContext, useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import type { WrittenDraft } from "../../services/database/records.ts";
import type { Stuff } from "../../services/threads/stuff.ts";
import { lazyDialog } from "../../ui/overlays/lazyDialog.tsx";

const EditorWindow = lazyDialog(async () => (await import("./EditorWindow.tsx")).EditorWindow);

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
      <EditorWindow
        key={openings.count}
        createdAt={createdAt}
        isOpen={open}
        onClose={() => setOpen(false)}
        {...props}
      />
    </ScreenSizeContext>
  );
}
