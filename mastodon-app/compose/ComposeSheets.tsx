import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { clientApi } from "../core/api/clients.ts";
import { ModalSheet } from "../core/kit/sheets/ModalSheet.tsx";
import { CustomEmojisModal } from "./emoji/CustomEmojisModal.tsx";
import type { ComposeForm } from "./form/ComposeForm.ts";
import { attachGIF } from "./gif/attachGIF.ts";
import { GIFPickerModal } from "./gif/GIFPickerModal.tsx";
import { insertTextAtCursor, type TextField } from "./text/insertTextAtCursor.ts";
import { MentionModal } from "./text/MentionModal.tsx";

export interface OpenSheet {
  name: "custom-emojis" | "mention" | "gif";
  defaultSearchTerm?: string;
}

const CONTROLS = "input, button, select, textarea";

const isTextField = (target: unknown): target is TextField =>
  target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;

/**
 * The sheets that lie over the composer, and where the keyboard was before one of them opened. What is chosen goes into
 * the field that takes emoji and had the keyboard last.
 */
export function useComposeSheets(getText: () => HTMLTextAreaElement | null) {
  const [sheet, setSheet] = useState<OpenSheet | null>(null);
  const lastControl = useRef<HTMLElement | null>(null);
  const emojiField = useRef<TextField | null>(null);
  const chosen = useRef<{ field: TextField | null; text: string } | null>(null);
  const wasOpen = useRef<OpenSheet | null>(null);

  function noteFocus({ target }: FocusEvent) {
    if (!(target instanceof HTMLElement)) return;
    if (target.matches(CONTROLS)) lastControl.current = target;
    if (isTextField(target) && target.matches("[data-takes-emoji]")) emojiField.current = target;
  }

  const refocus = () => (lastControl.current?.isConnected ? lastControl.current : getText())?.focus();

  // Only once the sheet has gone can anything below it be written to.
  useLayoutEffect(() => {
    const closed = wasOpen.current;
    wasOpen.current = sheet;
    if (!closed || sheet) return;
    if (chosen.current) {
      const { field, text } = chosen.current;
      chosen.current = null;
      if (field) insertTextAtCursor(field, text);
      return;
    }
    refocus();
    const field = lastControl.current;
    // The word that was to be completed stays as it was typed.
    if (closed.defaultSearchTerm && isTextField(field)) {
      field.setSelectionRange(field.selectionEnd, field.selectionEnd);
    }
  }, [sheet]);

  return {
    sheet,
    open: setSheet,
    close: () => setSheet(null),
    noteFocus,
    /** For a button that goes away with what it removes: once it has gone, the text takes the keyboard. */
    refocus: () => void setTimeout(refocus),
    insertEmoji(text: string) {
      chosen.current = { field: emojiField.current?.isConnected ? emojiField.current : getText(), text };
    },
    insertMention(acct: string) {
      chosen.current = { field: getText(), text: `@${acct}` };
    },
  };
}

export interface ComposeSheetsProps {
  form: ComposeForm;
  sheets: ReturnType<typeof useComposeSheets>;
}

export function ComposeSheets({ form, sheets }: ComposeSheetsProps) {
  const { sheet, close, insertEmoji, insertMention } = sheets;
  if (!sheet) return null;
  const { name, defaultSearchTerm } = sheet;
  return (
    <ModalSheet onClose={close}>
      {name === "custom-emojis" ? (
        <CustomEmojisModal
          instance={clientApi().instance}
          defaultSearchTerm={defaultSearchTerm}
          onClose={close}
          onSelect={insertEmoji}
        />
      ) : name === "mention" ? (
        <MentionModal defaultSearchTerm={defaultSearchTerm} onClose={close} onSelect={insertMention} />
      ) : (
        <GIFPickerModal onClose={close} onSelect={(gif) => attachGIF(form, gif)} />
      )}
    </ModalSheet>
  );
}
