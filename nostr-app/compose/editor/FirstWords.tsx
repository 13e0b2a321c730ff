import { type ClipboardEvent, useEffect, useEffectEvent, useLayoutEffect, useRef } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Skeleton } from "../../ui/Skeleton.tsx";
import { listenFileDrops } from "../uploads/listenFileDrops.ts";
import { findPasted, isMediaFile } from "../uploads/mediaFiles.ts";
import { claimName, getPlaceholder } from "../uploads/uploadPlaceholders.ts";
import type { FirstWordsState } from "./useFirstWords.ts";
import "./FirstWords.css";

interface FirstWordsProps {
  firstWords: FirstWordsState;
}

/** Each on a line of its own, where the cursor is. */
function insertPlaceholders(field: HTMLTextAreaElement, names: string[]): void {
  const isInLine = /[^\n]$/.test(field.value.slice(0, field.selectionEnd));
  const lines = names.map((name) => `${getPlaceholder(name)}\n`).join("");
  field.setRangeText((isInLine ? "\n" : "") + lines, field.selectionEnd, field.selectionEnd, "end");
}

/** Takes what somebody writes while the editor's code is still on its way. */
export function FirstWords({ firstWords }: FirstWordsProps) {
  const { text, files, write } = firstWords;
  const t = useMessages();
  const field = useRef<HTMLTextAreaElement>(null);
  // At once: it may take the place of another such field.
  useLayoutEffect(() => {
    field.current?.focus();
    // Somebody may be in the middle of a word.
    field.current?.setSelectionRange(field.current.value.length, field.current.value.length);
  }, []);

  function addFiles(target: HTMLTextAreaElement, added: File[]) {
    const takenNames = new Set<string>();
    const names = [...files, ...added].map(({ name }) => claimName(takenNames, name));
    insertPlaceholders(target, names.slice(files.length));
    write(target.value, added);
  }
  function handlePaste(event: ClipboardEvent<HTMLTextAreaElement>) {
    const pasted = findPasted(event.clipboardData);
    if (!(pasted instanceof File)) return;
    event.preventDefault();
    addFiles(event.currentTarget, [pasted]);
  }
  const handleDrop = useEffectEvent((dropped: File[]) => {
    if (field.current) addFiles(field.current, dropped.filter(isMediaFile));
  });
  useEffect(() => listenFileDrops({ onFiles: (dropped) => handleDrop(dropped) }), []);
  return (
    <div className="post-editor-skeleton" aria-busy="true">
      <Skeleton />
      <textarea
        ref={field}
        aria-label={t("New Note")}
        placeholder={t("Write something...")}
        value={text}
        onChange={({ target }) => write(target.value)}
        onPaste={handlePaste}
      />
      <Skeleton />
    </div>
  );
}

/** The same while even the window around it is on its way. */
export function FirstWordsWindow({ firstWords }: FirstWordsProps) {
  const t = useMessages();
  return (
    <div role="dialog" aria-modal aria-label={t("New Note")} className="first-words-window">
      <FirstWords firstWords={firstWords} />
    </div>
  );
}
