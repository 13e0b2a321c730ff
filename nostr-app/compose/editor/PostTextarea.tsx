import { Editor, type EditorOptions, type Extensions, getSchema, type JSONContent } from "@tiptap/core";
import { EditorContent } from "@tiptap/react";
import {
  type ReactNode,
  type Ref,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { EmojiInfo } from "../../services/events/emojis.ts";
import type { AccountPointer } from "../../services/settings/account.ts";
import { emojiService } from "../../services/singletons.ts";
import { mayBeForeign } from "../../ui/controls/foreignPresses.ts";
import { Tabs, TabsContent, TabsList, TabsTrigger } from "../../ui/controls/Tabs.tsx";
import { insertUploads, type UploadOptions } from "../uploads/insertUploads.ts";
import { appendText } from "./appendText.ts";
import { createEditorExtensions } from "./editorExtensions.ts";
import { keepQuoteWhole } from "./keepQuoteWhole.ts";
import { PostAsSelector } from "./PostAsSelector.tsx";
import { PostPreview } from "./PostPreview.tsx";
import { createDocument, serializeEditor } from "./serializeEditor.ts";
import "./PostTextarea.css";

export interface PostTextareaHandle {
  /** Adds a line at the end. */
  appendText: (text: string, hasTrailingBreak?: boolean, isTyping?: boolean) => void;
  insertText: (text: string) => void;
  insertEmoji: (emoji: string | EmojiInfo) => void;
  getJSON: () => JSONContent | undefined;
  focus: () => void;
}

interface PostTextareaProps extends UploadOptions {
  ref?: Ref<PostTextareaHandle>;
  /** As the editor has last told. */
  text: string;
  setText: (text: string) => void;
  /** What the editor begins with: a document of its own, or text where there is none that it can read. */
  initialContent: {
    json?: object | undefined;
    text: string;
    /** Written before the editor was there. */
    firstWords: string;
    /** Pasted before the editor was there; the first words say where. */
    firstFiles: readonly File[];
  };
  onSubmit: () => void;
  /** Nothing can be written while it is set, as during a send. */
  isLocked?: boolean;
  placeholder?: string | undefined;
  topRightActions?: ReactNode;
  postAsAccount?: AccountPointer | null;
  onPostAsAccountChange?: (account: AccountPointer) => void;
  allowAnonymous?: boolean;
  previewPubkey?: string | undefined;
}

type Tab = "edit" | "preview";

/** A document that an earlier version of the client has stored may hold what this one doesn't know. */
function readDocument(extensions: Extensions, json: object | undefined): JSONContent | undefined {
  if (!json) return undefined;
  try {
    const document = getSchema(extensions).nodeFromJSON(json);
    document.check();
    return document.toJSON();
  } catch (error) {
    console.warn("A stored text could not be read with its mentions and emoji:", error);
    return undefined;
  }
}

/** What the editor begins with. The first words stand where the cursor would have been, and it behind them. */
function createStart(
  extensions: Extensions,
  { json, text, firstWords }: PostTextareaProps["initialContent"],
) {
  const document = readDocument(extensions, json);
  if (!document) {
    // The end of a line and the begin of the next count one each.
    const cursor = 1 + firstWords.replaceAll("\n", "  ").length;
    return { content: createDocument(firstWords + text), cursor };
  }
  const more = firstWords ? (createDocument(firstWords).content ?? []) : [];
  return {
    content: { ...document, content: [...(document.content ?? []), ...more] },
    cursor: Number.POSITIVE_INFINITY,
  };
}

function insertEmoji(editor: Editor, emoji: string | EmojiInfo): void {
  const content =
    typeof emoji === "string"
      ? { type: "text", text: emoji }
      : { type: "emoji", attrs: { name: emojiService.getEmojiId(emoji) } };
  editor.chain().focus().insertContent(content).run();
}

/** Those that were never shown. React gives up drawings that a key interrupts, and begins them anew with another editor. */
const unshown = new Set<Editor>();

/** The kit's own hook ends an editor that isn't on the page within a millisecond, which a slow device doesn't manage. */
function useOwnEditor(options: Partial<EditorOptions>): Editor {
  const [editor] = useState(() => {
    const created = new Editor(options);
    unshown.add(created);
    return created;
  });
  const ending = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Before the effects below, also those of an editor that is shown at the same moment.
  useLayoutEffect(() => void unshown.delete(editor), [editor]);
  useEffect(() => {
    clearTimeout(ending.current);
    for (const other of unshown) other.destroy();
    unshown.clear();
    return () => {
      ending.current = setTimeout(() => editor.destroy());
    };
  }, [editor]);
  return editor;
}

function usePostEditor(props: PostTextareaProps, onDragStateChange: (isDragging: boolean) => void): Editor {
  const { getAuthor, onUploadStart, onUploadProgress, onUploadEnd } = props;
  const { setText, initialContent, onSubmit, placeholder, isLocked = false } = props;
  const t = useMessages();
  const getLatest = useLatest({ setText, onSubmit, getAuthor, onUploadStart, onUploadProgress, onUploadEnd });
  const label = t("Write something...");
  const [setUp] = useState(() => {
    const extensions = createEditorExtensions({
      placeholder: placeholder ?? `${label} (${t("Paste or drop media files to upload")})`,
      onDragStateChange,
      getAuthor: async () => getLatest().getAuthor?.(),
      onUploadStart: (...upload) => getLatest().onUploadStart?.(...upload),
      onUploadProgress: (...upload) => getLatest().onUploadProgress?.(...upload),
      onUploadEnd: (...upload) => getLatest().onUploadEnd?.(...upload),
    });
    return { extensions, ...createStart(extensions, initialContent) };
  });
  const { extensions, content, cursor } = setUp;

  const editor = useOwnEditor({
    extensions,
    content,
    editorProps: {
      attributes: { class: "post-text", role: "textbox", "aria-multiline": "true", "aria-label": label },
      handleClick: keepQuoteWhole,
      handleKeyDown(_, event) {
        if (event.key !== "Enter" || !(event.ctrlKey || event.metaKey)) return false;
        // The key may have been meant for another site's window.
        if (!mayBeForeign()) getLatest().onSubmit();
        return true;
      },
      clipboardTextSerializer: (slice) =>
        serializeEditor({ type: "doc", content: slice.content.toJSON() ?? [] }, { isTrimmed: false }).replace(
          /\n$/,
          "",
        ),
    },
  });
  // At once: the field in which somebody may be writing goes at the same moment.
  useLayoutEffect(() => {
    editor.commands.setTextSelection(cursor);
    editor.view.focus();
  }, [editor, cursor]);
  // Not when the editor is created: that can come before the page has it.
  useEffect(() => {
    const tellText = () => getLatest().setText(serializeEditor(editor.getJSON()));
    tellText();
    editor.on("update", tellText);
    return () => void editor.off("update", tellText);
  }, [editor, getLatest]);
  const uploadFirstFiles = useEffectEvent(() => {
    const { ended, takenNames } = editor.storage.clipboardAndDropHandler;
    const handlers = { getAuthor, onUploadStart, onUploadProgress, onUploadEnd };
    insertUploads(editor.view, [...initialContent.firstFiles], {
      ...handlers,
      signal: ended.signal,
      takenNames,
    });
  });
  useEffect(() => uploadFirstFiles(), []);
  useEffect(() => editor.setEditable(!isLocked, false), [editor, isLocked]);
  return editor;
}

/** Where a post is written, and shown as it will look. */
export function PostTextarea(props: PostTextareaProps) {
  const { ref, text, topRightActions, postAsAccount, onPostAsAccountChange, allowAnonymous } = props;
  const t = useMessages();
  const [isDragging, setIsDragging] = useState(false);
  const editor = usePostEditor(props, setIsDragging);
  const [tab, setTab] = useState<Tab>("edit");
  const [previewHeight, setPreviewHeight] = useState(0);
  const editPanel = useRef<HTMLDivElement>(null);

  useImperativeHandle(
    ref,
    () => ({
      appendText: (...added) => appendText(editor, ...added),
      insertText: (added) => void editor.chain().focus().insertContent({ type: "text", text: added }).run(),
      insertEmoji: (emoji) => insertEmoji(editor, emoji),
      getJSON: () => editor.getJSON(),
      focus: () => void editor.commands.focus(),
    }),
    [editor],
  );

  function handleTab(next: string) {
    if (next === "preview") setPreviewHeight(editPanel.current?.offsetHeight ?? 0);
    setTab(next === "preview" ? "preview" : "edit");
  }
  function handleBackToText() {
    setTab("edit");
    requestAnimationFrame(() => editor.commands.focus());
  }
  return (
    <Tabs value={tab} onValueChange={handleTab} className="post-textarea">
      <div className="post-textarea-head">
        <TabsList>
          <TabsTrigger value="edit">{t("Edit")}</TabsTrigger>
          <TabsTrigger value="preview">{t("Preview")}</TabsTrigger>
        </TabsList>
        {topRightActions && <div className="post-textarea-actions">{topRightActions}</div>}
      </div>
      {/* Stays behind the preview: an upload may still put its address into the text. */}
      <TabsContent ref={editPanel} value="edit" forceMount hidden={tab !== "edit"}>
        {postAsAccount && onPostAsAccountChange && (
          <div inert={props.isLocked}>
            <PostAsSelector
              value={postAsAccount}
              onChange={onPostAsAccountChange}
              allowAnonymous={allowAnonymous}
            />
          </div>
        )}
        <div className="post-editor">
          <EditorContent editor={editor} />
          {isDragging && <div className="post-editor-drop">{t("Drop files to upload")}</div>}
        </div>
      </TabsContent>
      <TabsContent value="preview" className="post-preview-panel" style={{ height: previewHeight }}>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the tab does the same for keys */}
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: the tab does the same for keys */}
        <div className="post-preview-frame" onClick={handleBackToText}>
          <PostPreview content={text} pubkey={props.previewPubkey} />
        </div>
      </TabsContent>
    </Tabs>
  );
}
PostTextarea.displayName = "PostTextarea";
