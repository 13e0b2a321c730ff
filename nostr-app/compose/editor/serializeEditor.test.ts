/*
 * Pins down the text that a document is published as, and the way back from text to document.
 * Short builders make the nodes, so each case shows only what matters to it.
 */
import type { JSONContent } from "@tiptap/core";
import { expect, test } from "vitest";
import { createDocument, serializeEditor } from "./serializeEditor.ts";

const text = (words: string): JSONContent => ({ type: "text", text: words });
const line = (...content: JSONContent[]): JSONContent => ({ type: "paragraph", content });
const hardBreak = { type: "hardBreak" };
const mention = { type: "mention", attrs: { id: "npub1edda", label: "npub1edd...edda" } };
const emoji = { type: "emoji", attrs: { name: "0af3" } };

// The emoji case covers the added space. "at 8:00" ends in ":00", so a space goes before the first
// emoji. The second follows a closing colon and needs none. The mention ends in ":npub1edda" and
// the link is still open, so both get one.
test.each<[string, JSONContent[], string]>([
  ["lines, with an empty one", [line(text("a")), { type: "paragraph" }, line(text("b"))], "a\n\nb"],
  ["breaks inside a paragraph", [line(text("a"), hardBreak, hardBreak, text("b"))], "a\n\nb"],
  ["people and custom emoji", [line(text("Ask "), mention, text(" "), emoji)], "Ask nostr:npub1edda :0af3:"],
  [
    "emoji that nobody takes for a part of what is before them",
    [line(text("at 8:00"), emoji, emoji, mention, emoji, text(" https://vane.example/"), emoji)],
    "at 8:00 :0af3::0af3:nostr:npub1edda :0af3: https://vane.example/ :0af3:",
  ],
  [
    "what only looks like an emoji",
    [line(text("at 10:30:00 :smile: 🙂 a:b:c"))],
    "at 10:30:00 :smile: 🙂 a:b:c",
  ],
  [
    "no blank lines at its ends",
    [{ type: "paragraph" }, line(text("nostr:note1")), line(hardBreak)],
    "nostr:note1",
  ],
])("a post has %s", (_, content, expected) => {
  expect(serializeEditor({ type: "doc", content })).toBe(expected);
});

test("text becomes a document that says the same", () => {
  // Splits into four paragraphs, the first and last empty. "\r\n" counts as one break and comes
  // back as "\n", and `isTrimmed: false` is what keeps the outer lines.
  const written = "\n  Two lines\r\nand a code: :x:\n";
  expect(serializeEditor(createDocument(written), { isTrimmed: false })).toBe(
    "\n  Two lines\nand a code: :x:\n",
  );
});
