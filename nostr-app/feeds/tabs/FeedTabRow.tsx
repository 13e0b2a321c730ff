/*
 * Draws one feed tab as a sortable row with its label and controls. The row changes nothing
 * itself: its controls call back to the owner of the list.
 */
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { FeedTab } from "../../services/constants/tabs.ts";
import { SortableRow } from "../../ui/lists/SortableList.tsx";
import { TabRowControls } from "./TabRowControls.tsx";
import "./FeedTabRow.css";

interface FeedTabRowProps {
  tab: FeedTab;
  onToggleHidden: () => void;
  onEdit: () => void;
  onDelete: () => void;
}

/** One tab of the feeds. Those that the client brings can be moved and hidden only. */
export function FeedTabRow({ tab, onToggleHidden, onEdit, onDelete }: FeedTabRowProps) {
  const t = useMessages();
  // A builtin tab's label is a message key and gets translated. One that a user typed is shown as
  // it stands, even if it equals a key.
  const label = tab.builtin ? t(tab.label) : tab.label;
  return (
    <SortableRow id={tab.id} label={label} className="feed-tab-row">
      <span className="feed-tab-label" dir="auto" data-hidden={tab.hidden || undefined}>
        {label}
      </span>
      <TabRowControls tab={tab} onToggleHidden={onToggleHidden} onEdit={onEdit} onDelete={onDelete} />
    </SortableRow>
  );
}
