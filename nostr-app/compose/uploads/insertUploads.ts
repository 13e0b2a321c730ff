import { Fragment, Slice } from "@tiptap/pm/model";
import type { EditorState } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import type { MediaUploadOptions } from "../../services/media/mediaUploadService.ts";
import { mediaUploadService } from "../../services/singletons.ts";
import { toastUploadError } from "./toastUploadError.ts";
import { claimName, getErrorText, getPlaceholder } from "./uploadPlaceholders.ts";

export interface UploadOptions extends Pick<MediaUploadOptions, "getAuthor"> {
  onUploadStart?: (file: File, cancel: () => void) => void;
  /** Gets whole percents. */
  onUploadProgress?: (file: File, percent: number) => void;
  onUploadEnd?: (file: File) => void;
}

interface UploadingEditor extends UploadOptions {
  /** Ends with the editor. */
  signal: AbortSignal;
  /** Of all uploads that the editor has begun. */
  takenNames: Set<string>;
}

/** On a line of its own: an address that touches a word is none. */
function insertPlaceholder({ state, dispatch }: EditorView, text: string): void {
  const { schema, selection, tr } = state;
  const hardBreak = schema.nodes.hardBreak?.create();
  const previous = selection.$from.nodeBefore;
  const isInLine = previous !== null && previous.type !== hardBreak?.type;
  const line = [
    ...(hardBreak && isInLine ? [hardBreak] : []),
    schema.text(text),
    ...(hardBreak ? [hardBreak] : []),
  ];
  dispatch(tr.replaceSelection(new Slice(Fragment.from(line), 0, 0)).scrollIntoView());
}

/** The first place where the text stands, if any. */
function findText({ doc }: EditorState, text: string): { from: number; to: number } | undefined {
  let from: number | undefined;
  doc.descendants((node, position) => {
    const index = from === undefined ? (node.text?.indexOf(text) ?? -1) : -1;
    if (index >= 0) from = position + index;
    return from === undefined;
  });
  return from === undefined ? undefined : { from, to: from + text.length };
}

/** Undo leads past it: the placeholder must not come back. */
function replaceText(view: EditorView, placeholder: string, text: string): boolean {
  const place = findText(view.state, placeholder);
  if (!place) return false;
  view.dispatch(view.state.tr.insertText(text, place.from, place.to).setMeta("addToHistory", false));
  return true;
}

/** For a file whose placeholder the user has deleted, and who writes on elsewhere. */
function appendParagraph({ state, dispatch }: EditorView, text: string): void {
  const { schema, tr } = state;
  const paragraph = schema.nodes.paragraph?.create(null, schema.text(text));
  if (paragraph) dispatch(tr.insert(tr.doc.content.size, paragraph));
}

/** Each file gets a line of its own, which holds its address as soon as a media server has taken it. */
export function insertUploads(view: EditorView, files: File[], options: UploadingEditor): void {
  const { getAuthor, onUploadStart, onUploadProgress, onUploadEnd } = options;
  const { signal: editorSignal, takenNames } = options;
  const uploads = files.map((file) => {
    const controller = new AbortController();
    onUploadStart?.(file, () => controller.abort());
    return { file, signal: AbortSignal.any([controller.signal, editorSignal]) };
  });

  async function upload(file: File, name: string, signal: AbortSignal): Promise<void> {
    const placeholder = getPlaceholder(name);
    const onProgress = (percent: number) => onUploadProgress?.(file, percent);
    const uploading = mediaUploadService.upload(file, { getAuthor, onProgress, signal });
    const result = await uploading.catch((error: unknown) => {
      console.error("Upload failed:", error);
      if (!editorSignal.aborted) toastUploadError(error);
      return undefined;
    });
    // Nobody is left to write for.
    if (editorSignal.aborted) return;
    onUploadEnd?.(file);
    if (!result) replaceText(view, placeholder, signal.aborted ? "" : getErrorText(name));
    else if (!replaceText(view, placeholder, result.url)) appendParagraph(view, result.url);
  }

  for (const { file, signal } of uploads) {
    const name = claimName(takenNames, file.name);
    // It may stand there since before the editor came.
    if (!findText(view.state, getPlaceholder(name))) insertPlaceholder(view, getPlaceholder(name));
    upload(file, name, signal);
  }
}
