import { Extension } from "@tiptap/core";
import { Plugin, PluginKey, TextSelection } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import { createPastedLines } from "./createPastedLines.ts";
import { insertUploads, type UploadOptions } from "./insertUploads.ts";
import { listenFileDrops } from "./listenFileDrops.ts";
import { findPasted, isMediaFile } from "./mediaFiles.ts";

export interface ClipboardAndDropOptions extends UploadOptions {
  /** Whether files are held over the window. */
  onDragStateChange?: (isDragging: boolean) => void;
}

interface HandlerStorage {
  ended: AbortController;
  takenNames: Set<string>;
}

declare module "@tiptap/core" {
  interface Storage {
    clipboardAndDropHandler: HandlerStorage;
  }
}

/** Puts files that are pasted, or dropped anywhere in the window, on a media server, and their addresses into the text. */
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
    const upload = (view: EditorView, files: File[]) =>
      insertUploads(view, files, { ...options, signal: ended.signal, takenNames });

    function takeDropped(view: EditorView, dropped: File[]): void {
      const files = dropped.filter(isMediaFile);
      if (files.length === 0 || !view.editable) return;
      // What is selected isn't meant to be replaced.
      const { doc, selection, tr } = view.state;
      view.dispatch(tr.setSelection(TextSelection.near(doc.resolve(selection.to), -1)));
      upload(view, files);
    }
    return [
      new Plugin({
        key: new PluginKey("clipboardAndDropHandler"),
        view: (view) => ({
          destroy: listenFileDrops({
            onFiles: (files) => takeDropped(view, files),
            onDragStateChange: (isDragging) => options.onDragStateChange?.(isDragging),
            // React gives up drawings that a key interrupts. Their editors are never shown, and nothing ends them.
            isTakenAt: () => view.dom.isConnected,
          }),
        }),
        props: {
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
