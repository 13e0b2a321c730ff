import { useMessages } from "../providers/hooks/useMessages.ts";
import { Button } from "./controls/Button.tsx";
import "./UnsavedNotice.css";

/** Stands above a form that begins with what was typed into it earlier. */
export function UnsavedNotice({ onDiscard }: { onDiscard: () => void }) {
  const t = useMessages();
  return (
    <div className="unsaved-notice" role="status">
      <p>{t("Your changes are not saved yet")}</p>
      <Button variant="outline" size="sm" onClick={onDiscard}>
        {t("Discard")}
      </Button>
    </div>
  );
}
