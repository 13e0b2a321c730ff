import { PostEditor } from "../editor/PostEditor.tsx";
import { useDraftBox } from "./DraftBoxContext.ts";

/** Opens the editor on the draft that was chosen in the box. */
export function DraftEditorHost() {
  const { editingDraft, finishEditingDraft } = useDraftBox();
  if (editingDraft?.status !== "draft") return null;
  return (
    <PostEditor
      key={editingDraft.id}
      open
      initialDraft={editingDraft}
      setOpen={(isOpen) => {
        if (!isOpen) finishEditingDraft();
      }}
    />
  );
}
