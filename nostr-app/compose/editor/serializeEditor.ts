import type { JSONContent } from "@tiptap/core";

function serializeInline({ type, text = "", attrs = {} }: JSONContent): string {
  switch (type) {
    case "hardBreak":
      return "\n";
    case "mention":
      return `nostr:${attrs.id}`;
    case "emoji":
      return `:${attrs.name}:`;
    default:
      return text;
  }
}

/** Readers take ":00:" for the emoji when one stands right behind "8:00", and lengthen a link by one. */
export const OPEN_CODE = /(:[\w-]+|https?:\/\/\S+)$/;

function serializeLine(nodes: JSONContent[]): string {
  return nodes.reduce((line, node) => {
    const gap = node.type === "emoji" && OPEN_CODE.test(line) ? " " : "";
    return line + gap + serializeInline(node);
  }, "");
}

/** The text of the editor's document, as it is published and as drafts and previews read it. */
export function serializeEditor({ content = [] }: JSONContent, { isTrimmed = true } = {}): string {
  const text = content
    .map((block) => (block.content ? serializeLine(block.content) : serializeInline(block)))
    .join("\n");
  return isTrimmed ? text.trim() : text;
}

/** A document with a paragraph for each line. */
export function createDocument(text: string): JSONContent {
  return {
    type: "doc",
    content: text.split(/\r\n|[\r\n]/).map((line) => ({
      type: "paragraph",
      ...(line && { content: [{ type: "text", text: line }] }),
    })),
  };
}
