import { type ReactNode, useEffect, useMemo, useState } from "react";
import {
  type Composer,
  ComposerContext,
  type PostEditorRequest,
} from "../../providers/contexts/ComposerContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { loadEmojiCatalog } from "../../services/emoji/emojiCatalog.ts";
import { askUntilAnswered } from "../../services/util/askUntilAnswered.ts";
import { fetchCode } from "../../services/util/fetchCode.ts";
import { runAfterFirstNotes } from "../../services/util/runAfterFirstNotes.ts";
import { LazyExpressionPicker, loadExpressionPicker } from "../emoji/LazyExpressionPicker.tsx";
import { loadComposerBody } from "./loadComposerBody.ts";
import { PostEditor } from "./PostEditor.tsx";

const PARTS: (() => Promise<unknown>)[] = [
  () => fetchCode(loadComposerBody),
  () => fetchCode(loadExpressionPicker),
  loadEmojiCatalog,
];

/** Fetches the editor and the emoji in good time: somebody may want to write or react when the network is gone. */
function usePreparedEditor(): void {
  const { pubkey } = useNostr();
  const isNeeded = pubkey !== null;
  useEffect(() => {
    if (isNeeded) runAfterFirstNotes(() => PARTS.forEach((load) => void askUntilAnswered(load)));
  }, [isNeeded]);
}

/** Lets notes, which lie below the composer, open it. */
export function ComposerProvider({ children }: { children: ReactNode }) {
  const [request, setRequest] = useState<PostEditorRequest>({});
  const [isOpen, setIsOpen] = useState(false);
  usePreparedEditor();
  const composer = useMemo<Composer>(
    () => ({
      openPostEditor(next) {
        setRequest(next);
        setIsOpen(true);
      },
      ExpressionPicker: LazyExpressionPicker,
    }),
    [],
  );
  return (
    <ComposerContext value={composer}>
      {children}
      <PostEditor open={isOpen} setOpen={setIsOpen} {...request} />
    </ComposerContext>
  );
}
