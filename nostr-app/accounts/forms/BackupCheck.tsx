/*
 * Shows a labelled checkbox that keeps no state of its own: a click goes out through onChange, and
 * the tick follows when the parent passes the new isChecked.
 */
import { useId } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Checkbox } from "../../ui/controls/Checkbox.tsx";
import "./BackupCheck.css";

export interface BackupCheckProps {
  isChecked: boolean;
  onChange: (isChecked: boolean) => void;
  isDisabled?: boolean;
}

/** The user says that the private key is kept elsewhere, too. */
export function BackupCheck({ isChecked, onChange, isDisabled = false }: BackupCheckProps) {
  const t = useMessages();
  // Unique for each rendered box, so the label toggles its own one.
  const id = useId();
  return (
    <div className="backup-check">
      <Checkbox
        id={id}
        checked={isChecked}
        disabled={isDisabled}
        onCheckedChange={(state) => onChange(state === true)}
      />
      <label htmlFor={id}>{t("I have safely backed up my private key")}</label>
    </div>
  );
}
