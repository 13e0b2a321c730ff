/*
 * Holds a draft of a tab's name and filters while it is edited. Nothing leaves the form before it
 * is saved, so cancelling needs no undoing. Saving is blocked while no filter is chosen, since
 * such a tab would show nothing.
 */
import { useState } from "react";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import {
  NOTIFICATION_FILTERS,
  type NotificationFilter,
  type NotificationTab,
} from "../../../services/constants/tabs.ts";
import { FormItem } from "../../../ui/controls/FormItem.tsx";
import { TabForm } from "../../tabs/TabForm.tsx";
import { NotificationFilterToggles } from "./NotificationFilterToggles.tsx";
import { toggleFilter } from "./toggleFilter.ts";

interface NotificationTabEditorProps {
  /** None for a new tab. */
  initial?: NotificationTab | undefined;
  autoFocusLabel: boolean;
  /**
   * Carries only the edited fields; the id and whether the tab is hidden are left to the caller.
   */
  onSave: (tab: { label: string; filters: NotificationFilter[] }) => void;
  onCancel: () => void;
}

/** The name of a tab, and which notifications it shows. */
export function NotificationTabEditor({ initial, onSave, ...props }: NotificationTabEditorProps) {
  const t = useMessages();
  // The initial tab is read on the first render only, so editing another tab needs a freshly
  // mounted editor.
  const [label, setLabel] = useState(initial?.label ?? "");
  // A new tab starts with every filter, copied from the shared constant.
  const [filters, setFilters] = useState<NotificationFilter[]>(initial?.filters ?? [...NOTIFICATION_FILTERS]);
  return (
    <TabForm
      {...props}
      id="notification-tab-name"
      label={label}
      onLabelChange={setLabel}
      canSave={filters.length > 0}
      onSave={(name) => onSave({ label: name, filters })}
    >
      <FormItem>
        <h3 className="label">{t("Notifications")}</h3>
        <NotificationFilterToggles
          filters={filters}
          onToggle={(filter) => setFilters(toggleFilter(filters, filter))}
          showLabels
        />
      </FormItem>
    </TabForm>
  );
}
