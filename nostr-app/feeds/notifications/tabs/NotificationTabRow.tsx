/*
 * Draws a tab as a sortable row with its name, its controls and its filter toggles. It changes
 * nothing itself: every press goes to a callback, and the new state comes back through the props.
 */
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import type { NotificationFilter, NotificationTab } from "../../../services/constants/tabs.ts";
import { SortableRow } from "../../../ui/lists/SortableList.tsx";
import { TabRowControls } from "../../tabs/TabRowControls.tsx";
import { NotificationFilterToggles } from "./NotificationFilterToggles.tsx";
import "./NotificationTabRow.css";

interface NotificationTabRowProps {
  tab: NotificationTab;
  /** It is the only one on view. */
  disableHide: boolean;
  onToggle: (filter: NotificationFilter) => void;
  onToggleHidden: () => void;
  onEdit: () => void;
  onDelete: () => void;
}

/** One tab, with everything that can be changed about it. */
export function NotificationTabRow(props: NotificationTabRowProps) {
  const { tab, disableHide, onToggle, onToggleHidden, onEdit, onDelete } = props;
  const t = useMessages();
  // A tab without the field counts as visible. A hidden tab keeps its filters on display but
  // locked. In the markup, false becomes undefined to drop the attribute, since a selector for
  // data-hidden would also match the value "false".
  const isHidden = tab.hidden ?? false;
  // A built-in tab stores a message key as its label, while a custom one shows just what the user
  // typed, untranslated.
  const label = tab.builtin ? t(tab.label) : tab.label;
  return (
    <SortableRow id={tab.id} label={label} className="notification-tab-row">
      <div className="notification-tab" data-hidden={isHidden || undefined}>
        <div className="notification-tab-head">
          <span className="notification-tab-label" dir="auto">
            {label}
          </span>
          <TabRowControls
            tab={tab}
            disableHide={disableHide}
            onToggleHidden={onToggleHidden}
            onEdit={onEdit}
            onDelete={onDelete}
          />
        </div>
        <NotificationFilterToggles filters={tab.filters} onToggle={onToggle} disabled={isHidden} showLabels />
      </div>
    </SortableRow>
  );
}
