/*
 * Fills the general tabs dialog with what belongs to feed tabs: the user's list, the defaults, a
 * row and an editor. Each change goes from the dialog straight to `updateFeedTabs`, and the tabs
 * are read from the same preferences, so no draft of the list is kept here.
 */
import { useUserPreferences } from "../../providers/contexts/UserPreferencesContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { DEFAULT_FEED_TABS, type FeedTab } from "../../services/constants/tabs.ts";
import { FeedTabEditor } from "./FeedTabEditor.tsx";
import { FeedTabRow } from "./FeedTabRow.tsx";
import { TabsDialog } from "./TabsDialog.tsx";

interface CustomizeFeedTabsDialogProps {
  open: boolean;
  onOpenChange: (isOpen: boolean) => void;
}

/** Chooses which tabs the feeds have. */
export function CustomizeFeedTabsDialog(props: CustomizeFeedTabsDialogProps) {
  const t = useMessages();
  const { feedTabs, updateFeedTabs } = useUserPreferences();
  // The defaults are copied deeply on each reset, so the constant's own objects are not handed
  // out. The editor's `id` is dropped, because the dialog itself knows which tab the values go to.
  return (
    <TabsDialog<Omit<FeedTab, "id">>
      {...props}
      description={t("Reorder, hide or add tabs to the feed.")}
      tabs={feedTabs}
      onChange={updateFeedTabs}
      createDefaultTabs={() => structuredClone([...DEFAULT_FEED_TABS])}
      row={(tab, { change, remove, edit }) => (
        <FeedTabRow
          key={tab.id}
          tab={tab}
          onToggleHidden={() => change({ hidden: !tab.hidden })}
          onEdit={edit}
          onDelete={remove}
        />
      )}
      editor={({ onSave, ...editorProps }) => (
        <FeedTabEditor {...editorProps} onSave={({ id: _, ...values }) => onSave(values)} />
      )}
    />
  );
}
