import { type FormEvent, useState } from "react";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import {
  NOTIFICATION_FILTERS,
  type NotificationFilter,
  type NotificationTab,
} from "../../../services/constants/tabs.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { FormItem } from "../../../ui/controls/FormItem.tsx";
import { Input, Label } from "../../../ui/controls/TextFields.tsx";
import { DialogFooter } from "../../../ui/overlays/Dialog.tsx";
import { NotificationFilterToggles } from "./NotificationFilterToggles.tsx";
import { toggleFilter } from "./toggleFilter.ts";
import "./NotificationTabEditor.css";

const FIELD_ID = "notification-tab-name";
const MAX_LENGTH = 40;

interface NotificationTabEditorProps {
  /** None for a new tab. */
  initial?: NotificationTab | undefined;
  autoFocusLabel: boolean;
  onSave: (tab: { label: string; filters: NotificationFilter[] }) => void;
  onCancel: () => void;
}

/** The name of a tab, and what it shows. */
export function NotificationTabEditor(props: NotificationTabEditorProps) {
  const { initial, autoFocusLabel, onSave, onCancel } = props;
  const t = useMessages();
  const [label, setLabel] = useState(initial?.label ?? "");
  const [filters, setFilters] = useState<NotificationFilter[]>(initial?.filters ?? [...NOTIFICATION_FILTERS]);
  const canSave = label.trim() !== "" && filters.length > 0;

  function handleSubmit(event: FormEvent) {
    event.preventDefault();
    if (canSave) onSave({ label: label.trim(), filters });
  }
  return (
    <form className="notification-tab-editor" onSubmit={handleSubmit}>
      <FormItem>
        <Label htmlFor={FIELD_ID}>{t("Tab name")}</Label>
        <Input
          id={FIELD_ID}
          value={label}
          maxLength={MAX_LENGTH}
          dir="auto"
          autoComplete="off"
          autoFocus={autoFocusLabel}
          onChange={({ target }) => setLabel(target.value)}
        />
      </FormItem>
      <FormItem>
        <h3 className="label">{t("Notifications")}</h3>
        <NotificationFilterToggles
          filters={filters}
          onToggle={(filter) => setFilters(toggleFilter(filters, filter))}
          showLabels
        />
      </FormItem>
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
