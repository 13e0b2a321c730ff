import { type ReactNode, useEffect, useMemo, useState } from "react";
import {
  type Composer,
  ComposerContext,
  type PostEditorRequest,
} from "../../providers/contexts/ComposerContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { fetchCode } from "../../services/util/fetchCode.ts";
import { LazyExpressionPicker } from "../emoji/LazyExpressionPicker.tsx";
import { loadComposerBody } from "./loadComposerBody.ts";
import { PostEditor } from "./PostEditor.tsx";

/** What the first notes need has come by then. */
const PREPARATION_DELAY_MS = 10_000;

/** Fetches the editor's code in good time: somebody may want to write when the network is gone. */
function usePreparedEditor(): void {
  const { pubkey } = useNostr();
  const isNeeded = pubkey !== null;
  useEffect(() => {
    if (!isNeeded) return;
    const timer = setTimeout(() => fetchCode(loadComposerBody).catch(() => {}), PREPARATION_DELAY_MS);
    return () => clearTimeout(timer);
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
