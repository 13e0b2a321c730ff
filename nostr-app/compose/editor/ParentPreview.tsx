import type { NostrEvent } from "nostr-tools/core";
import { type RefCallback, useCallback, useState } from "react";
import { NoteView } from "../../notes/note/NoteView.tsx";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import "./ParentPreview.css";

interface ParentPreviewProps {
  parentEvent: NostrEvent;
  /** Shows in place of the note. */
  highlightedText?: string | undefined;
  onClick?: () => void;
}

/** Whether there is more above and below what shows of an element's content. */
function useFades(): { fades: { top: boolean; bottom: boolean }; attach: RefCallback<HTMLElement> } {
  const [fades, setFades] = useState({ top: false, bottom: false });
  const attach = useCallback((box: HTMLElement | null) => {
    if (!box) return;
    const measure = () => {
      const top = box.scrollTop > 0;
      const bottom = box.scrollTop + box.clientHeight < box.scrollHeight - 1;
      setFades((shown) => (shown.top === top && shown.bottom === bottom ? shown : { top, bottom }));
    };
    const observer = new ResizeObserver(measure);
    for (const element of [box, ...box.children]) observer.observe(element);
    box.addEventListener("scroll", measure, { passive: true });
    return () => {
      observer.disconnect();
      box.removeEventListener("scroll", measure);
    };
  }, []);
  return { fades, attach };
}

/** What the post answers. */
export function ParentPreview({ parentEvent, highlightedText, onClick }: ParentPreviewProps) {
  const t = useMessages();
  const { fades, attach } = useFades();
  const content = highlightedText ? (
    <blockquote className="parent-preview-quote" dir="auto">
      {highlightedText}
    </blockquote>
  ) : (
    <NoteView event={parentEvent} size="small" hideParentNotePreview />
  );
  return (
    <div
      ref={attach}
      className="parent-preview"
      data-fade-top={fades.top || undefined}
      data-fade-bottom={fades.bottom || undefined}
      {...(onClick && {
        role: "button",
        "aria-label": t("Note"),
        tabIndex: 0,
        onClick,
        onKeyDown: ({ key }: { key: string }) => key === "Enter" && onClick(),
      })}
    >
      <div className="parent-preview-content" inert>
        {content}
      </div>
    </div>
  );
}
