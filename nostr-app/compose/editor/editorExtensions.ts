import type { Extensions } from "@tiptap/core";
import { Document } from "@tiptap/extension-document";
import { HardBreak } from "@tiptap/extension-hard-break";
import { Paragraph } from "@tiptap/extension-paragraph";
import { Text } from "@tiptap/extension-text";
import { Placeholder, UndoRedo } from "@tiptap/extensions";

export interface EditorExtensionOptions {
  placeholder: string;
}

/** What a post can hold while it is being written. */
export function createEditorExtensions({ placeholder }: EditorExtensionOptions): Extensions {
  return [Document, Paragraph, Text, HardBreak, UndoRedo, Placeholder.configure({ placeholder })];
}
