/*
 * Puts together the editor's schema and behaviour: plain paragraphs with breaks, custom emoji and
 * mentions, but no text formatting. The placeholder is split off, and the remaining options go to
 * the handler for pasted and dropped files.
 */
import type { Extensions } from "@tiptap/core";
import { Document } from "@tiptap/extension-document";
import { HardBreak } from "@tiptap/extension-hard-break";
import { Paragraph } from "@tiptap/extension-paragraph";
import { Text } from "@tiptap/extension-text";
import { Placeholder, UndoRedo } from "@tiptap/extensions";
import { customEmojiExtension, emojiSuggestion } from "../suggestions/customEmojiExtension.tsx";
import { mentionExtension, mentionSuggestion } from "../suggestions/mentionExtension.tsx";
import { type ClipboardAndDropOptions, clipboardAndDropHandler } from "../uploads/clipboardAndDropHandler.ts";

export interface EditorExtensionOptions extends ClipboardAndDropOptions {
  placeholder: string;
}

const decorationClass = "typed-trigger";

/** What a post can hold while it is being written. */
export function createEditorExtensions({ placeholder, ...uploads }: EditorExtensionOptions): Extensions {
  // `serializeEditor` has to know each inline node that is allowed here. One without a case there
  // is written as its `text`, or as nothing if it has none.
  return [
    Document,
    Paragraph,
    Text,
    HardBreak,
    UndoRedo,
    Placeholder.configure({ placeholder }),
    customEmojiExtension.configure({ suggestion: { ...emojiSuggestion, decorationClass } }),
    mentionExtension.configure({
      suggestion: { ...mentionSuggestion, decorationClass },
      deleteTriggerWithBackspace: true,
    }),
    clipboardAndDropHandler.configure(uploads),
  ];
}
