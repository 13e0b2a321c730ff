import { Pencil, Trash2 } from "lucide-react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { FeedTab } from "../../services/constants/tabs.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Switch } from "../../ui/controls/Switch.tsx";
import { SortableRow } from "../../ui/lists/SortableList.tsx";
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
  const label = tab.builtin ? t(tab.label) : tab.label;
  return (
    <SortableRow id={tab.id} label={label} className="feed-tab-row">
      <span className="feed-tab-label" dir="auto" data-hidden={tab.hidden || undefined}>
        {label}
      </span>
      {!tab.builtin && (
        <>
          <Button variant="ghost" size="icon" title={t("Edit")} aria-label={t("Edit")} onClick={onEdit}>
            <Pencil aria-hidden />
          </Button>
          <Button
            variant="ghost-destructive"
            size="icon"
            title={t("Delete")}
            aria-label={t("Delete")}
            onClick={onDelete}
          >
            <Trash2 aria-hidden />
          </Button>
        </>
      )}
      <Switch aria-label={t("Show tab")} checked={!tab.hidden} onCheckedChange={onToggleHidden} />
    </SortableRow>
  );
}
