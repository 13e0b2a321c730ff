/*
 * Fits the general tabs dialog to notification tabs by giving it the stored list, a way to save
 * it, the defaults, and functions that draw a row and the editor. A row reports single actions;
 * these become partial changes to its tab, and the dialog hands the changed list to the user
 * preferences.
 */
import { useUserPreferences } from "../../../providers/contexts/UserPreferencesContext.ts";
import { DEFAULT_NOTIFICATION_TABS, type NotificationTab } from "../../../services/constants/tabs.ts";
import { TabsDialog } from "../../tabs/TabsDialog.tsx";
import { NotificationTabEditor } from "./NotificationTabEditor.tsx";
import { NotificationTabRow } from "./NotificationTabRow.tsx";
import { toggleFilter } from "./toggleFilter.ts";

interface CustomizeNotificationTabsDialogProps {
  open: boolean;
  onOpenChange: (isOpen: boolean) => void;
}

/** There must always be one tab to look at. */
function isOnlyVisibleTab(tabs: readonly NotificationTab[], { id }: { id: string }): boolean {
  // The tab itself must be visible and all others hidden. With A visible and B hidden, A gives
  // true and B gives false, so the hidden B can still be brought back.
  return tabs.every((tab) => (tab.id === id ? !tab.hidden : tab.hidden));
}

/** Chooses which tabs of notifications there are and what they show. */
export function CustomizeNotificationTabsDialog(props: CustomizeNotificationTabsDialogProps) {
  // No copy of the list is kept here: a change goes out through the update function and returns
  // with the next render, when the only visible tab is worked out anew.
  const { notificationTabs, updateNotificationTabs } = useUserPreferences();
  return (
    <TabsDialog<Omit<NotificationTab, "id">>
      {...props}
      tabs={notificationTabs}
      onChange={updateNotificationTabs}
      createDefaultTabs={() => structuredClone([...DEFAULT_NOTIFICATION_TABS])}
      row={(tab, { change, remove, edit }) => (
        <NotificationTabRow
          key={tab.id}
          tab={tab}
          disableHide={isOnlyVisibleTab(notificationTabs, tab)}
          onToggle={(filter) => change({ filters: toggleFilter(tab.filters, filter) })}
          onToggleHidden={() => change({ hidden: !tab.hidden })}
          onEdit={edit}
          onDelete={remove}
        />
      )}
      editor={(editorProps) => <NotificationTabEditor {...editorProps} />}
    />
  );
}
