import { Pencil, Trash2 } from "lucide-react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Switch } from "../../ui/controls/Switch.tsx";

interface TabRowControlsProps {
  tab: { builtin?: string; hidden?: boolean };
  /** It is the only one on view, and stays. */
  disableHide?: boolean;
  onToggleHidden: () => void;
  onEdit: () => void;
  onDelete: () => void;
}

/** What can be done with a tab. Those that the client brings can be hidden only. */
export function TabRowControls(props: TabRowControlsProps) {
  const { tab, disableHide = false, onToggleHidden, onEdit, onDelete } = props;
  const t = useMessages();
  const own = !tab.builtin && (
    <>
      <Button variant="ghost" size="icon" title={t("Edit tab")} aria-label={t("Edit tab")} onClick={onEdit}>
        <Pencil aria-hidden />
      </Button>
      <Button
        variant="ghost-destructive"
        size="icon"
        title={t("Delete")}
        aria-label={t("Delete")}
        disabled={disableHide}
        onClick={onDelete}
      >
        <Trash2 aria-hidden />
      </Button>
    </>
  );
  return (
    <>
      {own}
      <Switch
        aria-label={t("Show tab")}
        checked={!tab.hidden}
        disabled={disableHide}
        onCheckedChange={onToggleHidden}
      />
    </>
  );
}
