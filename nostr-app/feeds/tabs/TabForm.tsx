import { type FormEvent, type ReactNode, useId } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { FormItem } from "../../ui/controls/FormItem.tsx";
import { Input, Label } from "../../ui/controls/TextFields.tsx";
import { DialogFooter } from "../../ui/overlays/Dialog.tsx";
import "./TabForm.css";

const MAX_LENGTH = 40;

interface TabFormProps {
  label: string;
  onLabelChange: (label: string) => void;
  /** Of the field for the name. */
  id?: string;
  placeholder?: string;
  autoFocusLabel: boolean;
  /** Whether the tab shows anything at all. */
  canSave: boolean;
  /** Gets the name without blanks around it. */
  onSave: (label: string) => void;
  onCancel: () => void;
  /** Where one chooses what the tab shows. */
  children: ReactNode;
}

/** The name of a tab, what it shows, and the way back. */
export function TabForm({ label, onLabelChange, id, placeholder, children, ...props }: TabFormProps) {
  const { autoFocusLabel, onSave, onCancel } = props;
  const t = useMessages();
  const ownId = useId();
  const fieldId = id ?? ownId;
  const canSave = props.canSave && label.trim() !== "";

  function handleSubmit(event: FormEvent) {
    event.preventDefault();
    if (canSave) onSave(label.trim());
  }
  return (
    <form className="tab-form" onSubmit={handleSubmit}>
      <FormItem>
        <Label htmlFor={fieldId}>{t("Tab name")}</Label>
        <Input
          id={fieldId}
          value={label}
          maxLength={MAX_LENGTH}
          placeholder={placeholder}
          dir="auto"
          autoComplete="off"
          autoFocus={autoFocusLabel}
          onChange={({ target }) => onLabelChange(target.value)}
        />
      </FormItem>
      {children}
      <DialogFooter>
        <Button variant="secondary" onClick={onCancel}>
          {t("Cancel")}
        </Button>
        <Button type="submit" disabled={!canSave}>
          {t("Save")}
        </Button>
      </DialogFooter>
    </form>
  );
}
