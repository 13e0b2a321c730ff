/*
 * Renders the reply and copy buttons as one menu, with key presses handed to moveFocus along with
 * the buttons. The ref reaches the menu element, which the callers measure and pass to
 * useBorrowedFocus.
 */
import { Copy, Reply } from "lucide-react";
import type { Ref } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { moveFocus } from "../moveFocus.ts";

interface MessageActionsProps {
  ref?: Ref<HTMLDivElement>;
  onReply: () => void;
  onCopy: () => void;
  onClose: () => void;
}

/** The entries that the menus of a message share. */
export function MessageActions({ ref, onReply, onCopy, onClose }: MessageActionsProps) {
  const t = useMessages();
  // Runs the action before closing. The callers stop clicks short of their layer, so an entry has
  // to close the menu itself.
  const closeAfter = (run: () => void) => () => {
    run();
    onClose();
  };
  return (
    <div
      ref={ref}
      role="menu"
      className="message-actions"
      onKeyDown={(event) => moveFocus(event, event.currentTarget.querySelectorAll("button"))}
    >
      <button type="button" role="menuitem" onClick={closeAfter(onReply)}>
        <Reply aria-hidden />
        {t("Reply")}
      </button>
      <button type="button" role="menuitem" onClick={closeAfter(onCopy)}>
        <Copy aria-hidden />
        {t("Copy")}
      </button>
    </div>
  );
}
