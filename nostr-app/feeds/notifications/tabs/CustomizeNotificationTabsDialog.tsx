import { ArrowLeft, Plus, RotateCcw } from "lucide-react";
import { useState } from "react";
import { useScreenSize } from "../../../providers/contexts/ScreenSizeContext.ts";
import { useUserPreferences } from "../../../providers/contexts/UserPreferencesContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import type { NotificationTab } from "../../../services/constants/tabs.ts";
import { isMobileDevice } from "../../../services/util/device.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { SortableList } from "../../../ui/lists/SortableList.tsx";
import { Dialog, DialogContent, DialogTitle } from "../../../ui/overlays/Dialog.tsx";
import { Drawer, DrawerContent, DrawerTitle } from "../../../ui/overlays/Drawer.tsx";
import {
  changeTab,
  createDefaultTabs,
  createTab,
  isOnlyVisibleTab,
  toggleFilter,
} from "./changeNotificationTabs.ts";
import { NotificationTabEditor } from "./NotificationTabEditor.tsx";
import { NotificationTabRow } from "./NotificationTabRow.tsx";
import "./CustomizeNotificationTabsDialog.css";

type Editing = { mode: "add" } | { mode: "edit"; id: string } | null;

interface CustomizeNotificationTabsDialogProps {
  open: boolean;
  onOpenChange: (isOpen: boolean) => void;
}

/** Chooses which tabs of notifications there are and what they show. Every change holds at once. */
export function CustomizeNotificationTabsDialog({
  open,
  onOpenChange,
}: CustomizeNotificationTabsDialogProps) {
  const t = useMessages();
  const { isSmallScreen } = useScreenSize();
  const [editing, setEditing] = useState<Editing>(null);
  const text = t(!editing ? "Customize tabs" : editing.mode === "add" ? "Add tab" : "Edit tab");

  function handleOpenChange(isOpen: boolean) {
    if (!isOpen) setEditing(null);
    onOpenChange(isOpen);
  }
  const backButton = editing && (
    <Button variant="ghost" size="icon" aria-label={t("back")} onClick={() => setEditing(null)}>
      <ArrowLeft className="notification-tabs-back" aria-hidden />
    </Button>
  );
  const content = editing ? (
    <Editor editing={editing} onEnd={() => setEditing(null)} />
  ) : (
    <TabList onEdit={setEditing} />
  );

  if (isSmallScreen)
    return (
      <Drawer open={open} onOpenChange={handleOpenChange}>
        <DrawerContent title={text} className="notification-tabs-drawer">
          <div className="notification-tabs-title">
            {backButton}
            <DrawerTitle>{text}</DrawerTitle>
          </div>
          <div className="notification-tabs-body">{content}</div>
        </DrawerContent>
      </Drawer>
    );
  return (
    <Dialog open={open} onOpenChange={handleOpenChange}>
      <DialogContent className="notification-tabs-dialog">
        <div className="notification-tabs-title">
          {backButton}
          <DialogTitle>{text}</DialogTitle>
        </div>
        {content}
      </DialogContent>
    </Dialog>
  );
}

function TabList({ onEdit }: { onEdit: (editing: Editing) => void }) {
  const t = useMessages();
  const { notificationTabs: tabs, updateNotificationTabs } = useUserPreferences();
  const drawRow = (tab: NotificationTab) => (
    <NotificationTabRow
      key={tab.id}
      tab={tab}
      disableHide={isOnlyVisibleTab(tabs, tab)}
      onToggle={(filter) =>
        updateNotificationTabs(changeTab(tabs, tab.id, { filters: toggleFilter(tab.filters, filter) }))
      }
      onToggleHidden={() => updateNotificationTabs(changeTab(tabs, tab.id, { hidden: !tab.hidden }))}
      onEdit={() => onEdit({ mode: "edit", id: tab.id })}
      onDelete={() => updateNotificationTabs(tabs.filter(({ id }) => id !== tab.id))}
    />
  );
  return (
    <>
      <SortableList items={tabs} onReorder={updateNotificationTabs}>
        {drawRow}
      </SortableList>
      <div className="notification-tabs-actions">
        <Button variant="secondary" onClick={() => onEdit({ mode: "add" })}>
          <Plus aria-hidden />
          {t("Add tab")}
        </Button>
        <Button variant="ghost" onClick={() => updateNotificationTabs(createDefaultTabs())}>
          <RotateCcw aria-hidden />
          {t("Reset to default")}
        </Button>
      </div>
    </>
  );
}

function Editor({ editing, onEnd }: { editing: NonNullable<Editing>; onEnd: () => void }) {
  const { isSmallScreen } = useScreenSize();
  const { notificationTabs: tabs, updateNotificationTabs } = useUserPreferences();
  const initial = editing.mode === "edit" ? tabs.find(({ id }) => id === editing.id) : undefined;
  return (
    <NotificationTabEditor
      initial={initial}
      // The on-screen keyboard would cover the rest.
      autoFocusLabel={!(isSmallScreen && isMobileDevice())}
      onSave={(tab) => {
        updateNotificationTabs(initial ? changeTab(tabs, initial.id, tab) : [...tabs, createTab(tab)]);
        onEnd();
      }}
      onCancel={onEnd}
    />
  );
}
