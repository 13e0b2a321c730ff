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

/** The text of the editor's document, as it is published and as drafts and previews read it. */
export function serializeEditor({ content = [] }: JSONContent, { isTrimmed = true } = {}): string {
  const text = content
    .map((block) => (block.content ? block.content.map(serializeInline).join("") : serializeInline(block)))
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
