import { Button } from "../../ui/controls/Button.tsx";
import "./HiddenNote.css";

interface HiddenNoteProps {
  reason: string;
  showText: string;
  onShow: () => void;
}

/** Stands in the place of a note that the reader would rather not see at once. */
export const HiddenNote = ({ reason, showText, onShow }: HiddenNoteProps) => (
  <div className="hidden-note">
    <span>{reason}</span>
    <Button variant="outline" size="sm" onClick={onShow}>
      {showText}
    </Button>
  </div>
);
