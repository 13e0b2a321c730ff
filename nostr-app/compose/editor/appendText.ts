import type { Editor, JSONContent } from "@tiptap/core";

const BREAK: JSONContent = { type: "hardBreak" };

/**
 * Writes on a line of its own after everything else, and puts the cursor behind it. While somebody is typing, words that
 * were begun go on where they are.
 */
export function appendText(editor: Editor, text: string, hasTrailingBreak = false, isTyping = false): void {
  const { doc, selection } = editor.state;
  const block = doc.lastChild;
  if (!text || !block?.isTextblock) return;
  const isOnNewLine = block.childCount === 0 || block.lastChild?.type.name === "hardBreak";
  const content: JSONContent[] = [
    ...(isOnNewLine ? [] : [BREAK]),
    { type: "text", text },
    ...(hasTrailingBreak ? [BREAK] : []),
  ];
  const chain = editor.chain().insertContentAt(doc.content.size - 1, content, { updateSelection: false });
  if (!isTyping) chain.focus("end");
  else if (!isOnNewLine) chain.setTextSelection(selection);
  chain.run();
}
