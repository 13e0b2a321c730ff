import { type ReactNode, useMemo, useState } from "react";
import {
  type Composer,
  ComposerContext,
  type PostEditorRequest,
} from "../../providers/contexts/ComposerContext.ts";
import { LazyExpressionPicker } from "../emoji/LazyExpressionPicker.tsx";
import { PostEditor } from "./PostEditor.tsx";

/** Lets notes, which lie below the composer, open it. */
export function ComposerProvider({ children }: { children: ReactNode }) {
  const [request, setRequest] = useState<PostEditorRequest>({});
  const [isOpen, setIsOpen] = useState(false);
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
