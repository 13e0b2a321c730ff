import { Paperclip, SendHorizontal, Smile, X } from "lucide-react";
import {
  type ClipboardEvent,
  type KeyboardEvent,
  type MouseEvent,
  useCallback,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { SimpleUsername } from "../../accounts/people/SimpleUsername.tsx";
import { ExpressionPickerPopover } from "../../compose/emoji/ExpressionPicker.tsx";
import { EmojiSuggestionList } from "../../compose/suggestions/EmojiSuggestionList.tsx";
import { MentionList } from "../../compose/suggestions/MentionList.tsx";
import type { SuggestionListHandle } from "../../compose/suggestions/SuggestionList.tsx";
import { listenFileDrops } from "../../compose/uploads/listenFileDrops.ts";
import { holdsWords } from "../../compose/uploads/mediaFiles.ts";
import { ContentPreviewText } from "../../notes/contentPreview/ContentPreviewText.tsx";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { showFailure } from "../../providers/showFailure.ts";
import { type EmojiInfo, getEmojiInfosFromEmojiTags } from "../../services/events/emojis.ts";
import { buildEmojiTag } from "../../services/events/tagBuilders.ts";
import type { GifItem } from "../../services/gifs/klipyService.ts";
import { emojiService } from "../../services/singletons.ts";
import { isComposing } from "../../services/util/isComposing.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { mayBeForeign } from "../../ui/controls/foreignPresses.ts";
import { usePageActive } from "../../ui/navigation/PageActiveContext.ts";
import type { ReplyTo } from "../engine/sending.ts";
import { dmService } from "../services.ts";
import { AttachmentStrip } from "./AttachmentStrip.tsx";
import {
  createEmoji,
  createNodes,
  type EditorPiece,
  findEditableMode,
  getEditorText,
  loadDraft,
  readEditor,
  saveDraft,
  writeMessage,
} from "./editorContent.ts";
import { markReferences } from "./messageText.ts";
import { type DmAttachment, useAttachments } from "./useAttachments.ts";
import { useSuggestions } from "./useSuggestions.ts";
import "./DmComposer.css";

/** The cursor stays where it was. In a field without one it comes behind what is already written. */
function focusField(field: HTMLElement, selection: Selection): void {
  const hasCursor = field.contains(selection.focusNode);
  field.focus();
  if (hasCursor) return;
  selection.selectAllChildren(field);
  selection.collapseToEnd();
}

/** A tap beside the send button still means it. */
const SEND_REACH_PX = 16;

interface DmComposerProps {
  recipientPubkey: string;
  disabled?: boolean;
  replyTo: ReplyTo | null;
  onCancelReply: () => void;
  onReplyClick: () => void;
  onSent: () => void;
}

/** Writes to one person: text with mentions and custom emoji, files, GIFs. */
export function DmComposer(props: DmComposerProps) {
  const { pubkey, account } = useNostr();
  if (!pubkey) return null;
  // What was typed as somebody stays with that account.
  return <AccountComposer key={`${pubkey} ${account?.signerType}`} {...props} accountPubkey={pubkey} />;
}

function AccountComposer(props: DmComposerProps & { accountPubkey: string }) {
  const { accountPubkey, recipientPubkey, disabled = false, replyTo, onCancelReply, onReplyClick } = props;
  const { onSent } = props;
  const t = useMessages();
  const editor = useRef<HTMLDivElement>(null);
  const fileInput = useRef<HTMLInputElement>(null);
  const sendButton = useRef<HTMLButtonElement>(null);
  const suggestionList = useRef<SuggestionListHandle>(null);
  const [text, setText] = useState("");
  const [isDragging, setIsDragging] = useState(false);
  const [editableMode] = useState(findEditableMode);
  /** Every custom emoji that was inserted since the last sending, by shortcode. */
  const insertedEmojis = useRef(new Map<string, EmojiInfo>());
  const attached = useAttachments(accountPubkey, recipientPubkey);
  const { attachments, setAttachments, attach, remove } = attached;
  const isActive = usePageActive();

  const handleChange = useCallback(() => {
    if (!editor.current) return;
    const pieces = readEditor(editor.current);
    for (const piece of pieces) {
      if (piece.type === "emoji") insertedEmojis.current.set(piece.emoji.shortcode, piece.emoji);
    }
    setText(getEditorText(pieces));
    saveDraft(accountPubkey, recipientPubkey, pieces);
  }, [accountPubkey, recipientPubkey]);
  const suggestions = useSuggestions(editor, handleChange);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another page of the same conversation may have changed it
  useLayoutEffect(() => {
    if (!editor.current) return;
    const kept = loadDraft(accountPubkey, recipientPubkey);
    if (JSON.stringify(kept) === JSON.stringify(readEditor(editor.current))) return;
    editor.current.replaceChildren(...createNodes(kept));
    handleChange();
  }, [accountPubkey, recipientPubkey, handleChange, isActive]);

  useEffect(() => {
    const selection = getSelection();
    if (replyTo && editor.current && selection) focusField(editor.current, selection);
  }, [replyTo]);

  const handleDrop = useEffectEvent((files: File[]) => {
    // Something may lie over the conversation that has to be settled first.
    if (!disabled && !editor.current?.closest("[inert]")) attach(files);
  });
  useEffect(
    () =>
      listenFileDrops({
        onFiles: (files) => handleDrop(files),
        onDragStateChange: setIsDragging,
        // All of the conversation, with its messages.
        isTakenAt: (place) => editor.current?.closest(".page-area")?.contains(place) ?? false,
      }),
    [],
  );

  // Browsers leave a line break behind when all is deleted.
  const isEmpty = text === "" || text === "\n";
  const isUploading = attachments.some(({ uploaded }) => !uploaded);
  const canSend = !disabled && !isUploading && (text.trim() !== "" || attachments.length > 0);

  /** Puts back what was not stored, before anything typed since. */
  function restore(pieces: EditorPiece[], files: DmAttachment[]) {
    attached.restore(files);
    if (!editor.current) {
      // The page was left meanwhile: the text waits for the next visit.
      saveDraft(accountPubkey, recipientPubkey, [...pieces, ...loadDraft(accountPubkey, recipientPubkey)]);
      return;
    }
    editor.current.prepend(...createNodes(pieces));
    handleChange();
  }

  async function send() {
    if (!canSend || !editor.current) return;
    let pieces = readEditor(editor.current);
    let files = attachments;
    const { text: written, emojis } = writeMessage(pieces);
    const message = markReferences(written);
    for (const [shortcode, emoji] of insertedEmojis.current) {
      // One that was moved within the field has become text.
      if (!emojis.has(shortcode) && written.includes(`:${shortcode}:`)) emojis.set(shortcode, emoji);
    }
    const tags = Array.from(emojis.values(), buildEmojiTag);
    editor.current.replaceChildren();
    insertedEmojis.current.clear();
    handleChange();
    for (const { previewUrl } of files) URL.revokeObjectURL(previewUrl);
    setAttachments([]);
    editor.current.focus();
    suggestions.look();
    // The first of what is sent carries the quote.
    let answered = replyTo ?? undefined;
    try {
      if (message) {
        await dmService.sendMessage(accountPubkey, recipientPubkey, message, answered, tags);
        answered = undefined;
        pieces = [];
      }
      for (const { mimeType, uploaded } of files) {
        if (uploaded) {
          const { url, encryptionKey, encryptionNonce, originalHash, dim, size, thumbHash } = uploaded;
          await dmService.sendFileMessage(
            accountPubkey,
            recipientPubkey,
            url,
            mimeType,
            encryptionKey,
            encryptionNonce,
            originalHash,
            dim,
            size,
            thumbHash,
            answered,
          );
          answered = undefined;
        }
        files = files.slice(1);
      }
      onSent();
    } catch (error) {
      console.error("Failed to send message:", error);
      showFailure(t("Failed to send message"), error);
      restore(pieces, files);
    }
  }

  async function handleGif({ url, width, height }: GifItem) {
    if (disabled) return;
    const size = width > 0 && height > 0 ? [`dim ${width}x${height}`] : [];
    const tags = [["imeta", `url ${url}`, ...size]];
    try {
      await dmService.sendMessage(accountPubkey, recipientPubkey, url, replyTo ?? undefined, tags);
      onSent();
    } catch (error) {
      console.error("Failed to send GIF:", error);
      showFailure(t("Failed to send message"), error);
    }
  }

  function handleEmoji(emoji: string | EmojiInfo) {
    const field = editor.current;
    const selection = getSelection();
    if (!field || !selection) return;
    focusField(field, selection);
    if (typeof emoji === "string") document.execCommand("insertText", false, emoji);
    else {
      const range = selection.getRangeAt(0);
      range.deleteContents();
      range.insertNode(createEmoji(emoji));
      range.collapse(false);
    }
    handleChange();
  }

  function handleKeyDown(event: KeyboardEvent) {
    if (isComposing(event.nativeEvent)) return;
    const hasModifier = event.metaKey || event.ctrlKey;
    const isListOpen = suggestions.people.length > 0 || suggestions.emojis.length > 0;
    if (isListOpen) {
      if (event.key === "Escape") {
        event.preventDefault();
        event.stopPropagation();
        suggestions.close();
        return;
      }
      const isForList = event.key !== "Enter" || !hasModifier;
      if (isForList && suggestionList.current?.onKeyDown({ event: event.nativeEvent })) {
        event.preventDefault();
        return;
      }
    }
    if (event.key === "Escape" && replyTo) {
      event.stopPropagation();
      onCancelReply();
    } else if (event.key === "Enter" && !event.shiftKey && !hasModifier) {
      event.preventDefault();
      handleSend();
    }
  }

  /** Half a message must not go out by a key or a press that was meant for another site's window. */
  function handleSend() {
    if (!mayBeForeign()) void send();
  }

  function handlePaste(event: ClipboardEvent) {
    event.preventDefault();
    const { clipboardData: data } = event;
    const files = [...data.files];
    if (files.length > 0 && !holdsWords(data)) return attach(files);
    const pasted = data.getData("text/plain");
    // The way that can be undone.
    if (pasted) document.execCommand("insertText", false, pasted);
  }

  function handleClickNearSend({ nativeEvent, target, currentTarget, clientX }: MouseEvent) {
    const button = sendButton.current?.getBoundingClientRect();
    const isTap = nativeEvent instanceof PointerEvent && /touch|pen/.test(nativeEvent.pointerType);
    if (!isTap || !button || !(target instanceof Element)) return;
    // Buttons answer for themselves, and the picker lies elsewhere on the page.
    if (target.closest("button") || !currentTarget.contains(target)) return;
    if (clientX >= button.left - SEND_REACH_PX && clientX <= button.right + SEND_REACH_PX) void send();
  }

  const keepFocus = (event: { preventDefault: () => void }) => event.preventDefault();
  const listProps = { ref: suggestionList, query: suggestions.query };
  return (
    <div className="dm-composer">
      <div className="dm-composer-suggestions">
        {suggestions.people.length > 0 && (
          <MentionList
            {...listProps}
            items={suggestions.people}
            command={({ id }) => id && suggestions.insertPerson(id)}
          />
        )}
        {suggestions.emojis.length > 0 && (
          <EmojiSuggestionList
            {...listProps}
            items={suggestions.emojis}
            command={({ name }) => {
              const emoji = emojiService.getEmojiById(name);
              if (emoji) suggestions.insertEmoji(emoji);
            }}
          />
        )}
      </div>
      {attachments.length > 0 && (
        <AttachmentStrip attachments={attachments} onReorder={setAttachments} onRemove={remove} />
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: makes the button easier to hit */}
      <div className="dm-composer-row" onClick={handleClickNearSend}>
        <Button
          variant="ghost"
          size="titlebar-icon"
          aria-label={t("Upload")}
          disabled={disabled}
          onMouseDown={keepFocus}
          onClick={() => fileInput.current?.click()}
        >
          <Paperclip aria-hidden />
        </Button>
        <input
          ref={fileInput}
          type="file"
          multiple
          hidden
          onChange={({ target }) => {
            attach([...(target.files ?? [])]);
            // So that the same file can be chosen again.
            target.value = "";
          }}
        />
        <ExpressionPickerPopover
          enableGif
          onEmojiClick={handleEmoji}
          onGifClick={handleGif}
          onOpenChange={(isOpen) => isOpen && editor.current?.blur()}
        >
          <Button variant="ghost" size="titlebar-icon" aria-label={t("Emoji")} disabled={disabled}>
            <Smile aria-hidden />
          </Button>
        </ExpressionPickerPopover>
        <div className="dm-composer-field" data-takes-files={isDragging || undefined}>
          {replyTo && <ReplyBar replyTo={replyTo} onClick={onReplyClick} onCancel={onCancelReply} />}
          {/* biome-ignore lint/a11y/useSemanticElements: no other field holds pictures */}
          <div
            ref={editor}
            className="dm-editor"
            role="textbox"
            tabIndex={0}
            dir={isEmpty ? undefined : "auto"}
            aria-multiline
            aria-label={t("Type a message...")}
            aria-disabled={disabled}
            data-placeholder={isEmpty ? t("Type a message...") : undefined}
            contentEditable={disabled ? false : editableMode}
            suppressContentEditableWarning
            onInput={() => {
              handleChange();
              requestAnimationFrame(suggestions.look);
            }}
            onClick={suggestions.look}
            onKeyUp={suggestions.look}
            onKeyDown={handleKeyDown}
            onPaste={handlePaste}
          />
        </div>
        <Button
          ref={sendButton}
          size="titlebar-icon"
          className="dm-composer-send"
          aria-label={t("Send")}
          disabled={!canSend}
          onMouseDown={keepFocus}
          onClick={handleSend}
        >
          <SendHorizontal aria-hidden />
        </Button>
      </div>
    </div>
  );
}

interface ReplyBarProps {
  replyTo: ReplyTo;
  onClick: () => void;
  onCancel: () => void;
}

function ReplyBar({ replyTo: { senderPubkey, content, tags }, onClick, onCancel }: ReplyBarProps) {
  const t = useMessages();
  return (
    <div className="dm-composer-reply">
      <button type="button" onClick={onClick}>
        <SimpleUsername userId={senderPubkey} withoutSkeleton />
        <ContentPreviewText content={content || "..."} emojiInfos={getEmojiInfosFromEmojiTags(tags)} />
      </button>
      <button type="button" aria-label={t("Cancel")} onClick={onCancel}>
        <X aria-hidden />
      </button>
    </div>
  );
}
