import { Eye } from "lucide-react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import "./HiddenNote.css";

interface HiddenNoteProps {
  reason: string;
  show: () => void;
}

/** Stands in the place of a note that the reader would rather not see at once. */
export function HiddenNote({ reason, show }: HiddenNoteProps) {
  const t = useMessages();
  return (
    <div className="hidden-note">
      <span>{reason}</span>
      <Button variant="outline" size="sm" onClick={show}>
        <Eye aria-hidden />
        {t("Temporarily display this note")}
      </Button>
    </div>
  );
}
