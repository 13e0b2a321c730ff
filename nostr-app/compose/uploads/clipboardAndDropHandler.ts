import { Extension } from "@tiptap/core";
import { Plugin, PluginKey, TextSelection } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import { createPastedLines } from "./createPastedLines.ts";
import { insertUploads, type UploadOptions } from "./insertUploads.ts";
import { findPasted, isMediaFile } from "./mediaFiles.ts";

export interface ClipboardAndDropOptions extends UploadOptions {
  /** Whether files are held over the editor. */
  onDragStateChange?: (isDragging: boolean) => void;
}

const hasFiles = ({ dataTransfer }: DragEvent) => dataTransfer?.types.includes("Files") ?? false;

interface HandlerStorage {
  ended: AbortController;
  takenNames: Set<string>;
}

declare module "@tiptap/core" {
  interface Storage {
    clipboardAndDropHandler: HandlerStorage;
  }
}

/** Puts dropped and pasted files on a media server, and their addresses into the text. */
export const clipboardAndDropHandler = Extension.create<ClipboardAndDropOptions, HandlerStorage>({
  name: "clipboardAndDropHandler",
  addOptions: () => ({}),
  addStorage: () => ({ ended: new AbortController(), takenNames: new Set() }),
  onDestroy() {
    this.storage.ended.abort();
  },

  addProseMirrorPlugins() {
    const { options } = this;
    const { ended, takenNames } = this.storage;
    const changeDragging = (isDragging: boolean) => options.onDragStateChange?.(isDragging);
    const upload = (view: EditorView, files: File[]) =>
      insertUploads(view, files, { ...options, signal: ended.signal, takenNames });

    const handleDragOver = (_: EditorView, event: DragEvent) => {
      if (!hasFiles(event)) return false;
      event.preventDefault();
      changeDragging(true);
      return true;
    };
    return [
      new Plugin({
        key: new PluginKey("clipboardAndDropHandler"),
        props: {
          handleDOMEvents: {
            dragenter: handleDragOver,
            dragover: handleDragOver,
            dragleave(view, { relatedTarget }) {
              if (relatedTarget instanceof globalThis.Node && view.dom.contains(relatedTarget)) return false;
              changeDragging(false);
              return true;
            },
            drop(view, event) {
              if (!hasFiles(event)) return false;
              event.preventDefault();
              event.stopPropagation();
              changeDragging(false);
              const files = Array.from(event.dataTransfer?.files ?? []).filter(isMediaFile);
              if (files.length === 0 || !view.editable) return true;
              // What is selected isn't meant to be replaced.
              const { doc, selection, tr } = view.state;
              view.dispatch(tr.setSelection(TextSelection.near(doc.resolve(selection.to), -1)));
              upload(view, files);
              return true;
            },
          },
          handlePaste(view, { clipboardData }) {
            const pasted = clipboardData ? findPasted(clipboardData) : undefined;
            if (!clipboardData || !pasted) return false;
            if (pasted === "text") {
              const lines = createPastedLines(view.state.schema, clipboardData.getData("text/plain"));
              view.dispatch(view.state.tr.replaceSelection(lines).scrollIntoView());
            } else {
              upload(view, [pasted]);
            }
            return true;
          },
        },
      }),
    ];
  },
});
