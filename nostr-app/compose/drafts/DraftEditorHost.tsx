import type { WrittenDraft } from "../../services/database/records.ts";
import { PostEditor } from "../editor/PostEditor.tsx";
import { useDraftBox } from "./DraftBoxContext.ts";

/** For who comes back to a draft whose words are gone: what it answers, and where it goes, stays. */
const withoutWords = (draft: WrittenDraft): WrittenDraft => ({
  ...draft,
  editorJson: undefined,
  text: "",
  isPoll: false,
});

/** Opens the editor on the draft that was chosen in the box. */
export function DraftEditorHost() {
  const { editingDraft, startEditingDraft, finishEditingDraft } = useDraftBox();
  if (editingDraft?.status !== "draft") return null;
  return (
    <PostEditor
      key={editingDraft.id}
      open
      initialDraft={editingDraft}
      setOpen={(isOpen) => {
        if (isOpen) startEditingDraft(withoutWords(editingDraft));
        else finishEditingDraft();
      }}
    />
  );
}
