import type { Editor, JSONContent } from "@tiptap/core";

const BREAK: JSONContent = { type: "hardBreak" };

/** Writes on a line of its own after everything else, and leaves the cursor behind it. */
export function appendText(editor: Editor, text: string, hasTrailingBreak = false): void {
  const { doc } = editor.state;
  const block = doc.lastChild;
  if (!text || !block?.isTextblock) return;
  const isOnNewLine = block.childCount === 0 || block.lastChild?.type.name === "hardBreak";
  const content: JSONContent[] = [
    ...(isOnNewLine ? [] : [BREAK]),
    { type: "text", text },
    ...(hasTrailingBreak ? [BREAK] : []),
  ];
  editor
    .chain()
    .focus()
    .insertContentAt(doc.content.size - 1, content)
    .focus("end")
    .run();
}
