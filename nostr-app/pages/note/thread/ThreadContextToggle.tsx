import { FoldVertical, UnfoldVertical } from "lucide-react";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import "./thread.css";

interface ThreadContextToggleProps {
  isExpanded: boolean;
  onToggle: () => void;
}

/** Shows all notes above the one that is read, or hides them again. */
export function ThreadContextToggle({ isExpanded, onToggle }: ThreadContextToggleProps) {
  const t = useMessages();
  return (
    <button type="button" className="thread-toggle" aria-expanded={isExpanded} onClick={onToggle}>
      {isExpanded ? <FoldVertical aria-hidden /> : <UnfoldVertical aria-hidden />}
      {t(isExpanded ? "Hide thread context" : "Show thread context")}
    </button>
  );
}
