import { useLayoutEffect, useRef } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Skeleton } from "../../ui/Skeleton.tsx";
import type { FirstWordsState } from "./useFirstWords.ts";
import "./FirstWords.css";

interface FirstWordsProps {
  text: string;
  setText: (text: string) => void;
}

/** Takes what somebody writes while the editor's code is still on its way. */
export function FirstWords({ text, setText }: FirstWordsProps) {
  const t = useMessages();
  const field = useRef<HTMLTextAreaElement>(null);
  // At once: it may take the place of another such field.
  useLayoutEffect(() => {
    field.current?.focus();
    // Somebody may be in the middle of a word.
    field.current?.setSelectionRange(field.current.value.length, field.current.value.length);
  }, []);
  return (
    <div className="post-editor-skeleton" aria-busy="true">
      <Skeleton />
      <textarea
        ref={field}
        aria-label={t("New Note")}
        placeholder={t("Write something...")}
        value={text}
        onChange={({ target }) => setText(target.value)}
      />
      <Skeleton />
    </div>
  );
}

/** The same while even the window around it is on its way. */
export function FirstWordsWindow({ firstWords }: { firstWords: FirstWordsState }) {
  const t = useMessages();
  return (
    <div role="dialog" aria-modal aria-label={t("New Note")} className="first-words-window">
      <FirstWords text={firstWords.text} setText={firstWords.write} />
    </div>
  );
}
