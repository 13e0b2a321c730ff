/*
 * Runs the dialog in which tabs are ordered, hidden, edited and added, whatever values `V` they
 * hold. One state, `editing`, picks the view: undefined shows the list, "" the editor for a new
 * tab, and an id the editor for that tab. No copy of the tabs is kept: each change builds a new
 * array from `tabs` for `onChange`, and shows once the owner passes it back.
 */
import { ArrowLeft, Plus, RotateCcw } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { isMobileDevice } from "../../services/util/device.ts";
import { randomString } from "../../services/util/randomString.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { SortableList } from "../../ui/lists/SortableList.tsx";
import { Dialog, DialogContent, DialogTitle } from "../../ui/overlays/Dialog.tsx";
import { Drawer, DrawerContent, DrawerTitle } from "../../ui/overlays/Drawer.tsx";
import { useIsDrawer } from "../../ui/overlays/useIsDrawer.ts";
import "./TabsDialog.css";

/** What the owner keeps of a tab, `V`, under an id of its own. */
type Tab<V> = V & { id: string };

interface TabActions<V> {
  change: (change: Partial<V>) => void;
  remove: () => void;
  edit: () => void;
}

interface EditorProps<V> {
  /** None for a new tab. */
  initial: Tab<V> | undefined;
  /** The on-screen keyboard would cover the rest of a small screen. */
  autoFocusLabel: boolean;
  /**
   * Stores the values and returns to the list, so an editor need not call `onCancel` as well.
   */
  onSave: (values: V) => void;
  onCancel: () => void;
}

interface TabsDialogProps<V> {
  open: boolean;
  onOpenChange: (isOpen: boolean) => void;
  description?: string;
  tabs: readonly Tab<V>[];
  /** Every change holds at once. */
  onChange: (tabs: Tab<V>[]) => void;
  /**
   * A reset puts these in place of the whole list, and the user's own tabs go with it.
   */
  createDefaultTabs: () => Tab<V>[];
  /** Draws one tab as a `SortableRow`. */
  row: (tab: Tab<V>, actions: TabActions<V>) => ReactNode;
  editor: (props: EditorProps<V>) => ReactNode;
}

/** An id, or "" for a tab that is still to be. */
type Editing = string | undefined;

/** Where people put the tabs of a list in order, hide them and make their own. */
export function TabsDialog<V>({ open, onOpenChange, ...props }: TabsDialogProps<V>) {
  const t = useMessages();
  const isDrawer = useIsDrawer(open);
  const [editing, setEditing] = useState<Editing>();
  // "" is falsy but not undefined, so both tests are needed: undefined gives "Customize tabs", ""
  // gives "Add tab" and an id gives "Edit tab".
  const title = t(editing === undefined ? "Customize tabs" : editing ? "Edit tab" : "Add tab");

  function handleOpenChange(isOpen: boolean) {
    // Without this the next opening could start in the editor that was left. An owner that sets
    // `open` to false by itself does not pass through here.
    if (!isOpen) setEditing(undefined);
    onOpenChange(isOpen);
  }
  const backButton = editing !== undefined && (
    <Button variant="ghost" size="icon" aria-label={t("back")} onClick={() => setEditing(undefined)}>
      <ArrowLeft className="tabs-dialog-back" aria-hidden />
    </Button>
  );
  // The way from one tab's editor to another's leads through the list, so the editor is mounted
  // anew and an unsaved draft is dropped.
  const content =
    editing === undefined ? (
      <TabList {...props} onEdit={setEditing} />
    ) : (
      <Editor {...props} id={editing} onEnd={() => setEditing(undefined)} />
    );

  if (isDrawer) {
    return (
      <Drawer open={open} onOpenChange={handleOpenChange}>
        <DrawerContent title={title} className="tabs-drawer">
          <div className="tabs-dialog-title">
            {backButton}
            <DrawerTitle>{title}</DrawerTitle>
          </div>
          <div className="tabs-dialog-body">{content}</div>
        </DrawerContent>
      </Drawer>
    );
  }
  return (
    <Dialog open={open} onOpenChange={handleOpenChange}>
      <DialogContent className="tabs-dialog">
        <div className="tabs-dialog-title">
          {backButton}
          <DialogTitle>{title}</DialogTitle>
        </div>
        <div className="tabs-dialog-body">{content}</div>
      </DialogContent>
    </Dialog>
  );
}

type ListProps<V> = Omit<TabsDialogProps<V>, "open" | "onOpenChange">;

/**
 * The merge is shallow: `{ hidden: true }` sets that one field and keeps the rest. An id that no
 * tab has leaves them all as they were.
 */
function changeTab<V>(tabs: readonly Tab<V>[], id: string, change: Partial<V>): Tab<V>[] {
  return tabs.map((tab) => (tab.id === id ? { ...tab, ...change } : tab));
}

function TabList<V>(props: ListProps<V> & { onEdit: (editing: Editing) => void }) {
  const { description, tabs, onChange, createDefaultTabs, row, onEdit } = props;
  const t = useMessages();
  return (
    <>
      {description && <p className="overlay-description">{description}</p>}
      <SortableList items={tabs} onReorder={onChange}>
        {(tab) =>
          row(tab, {
            change: (change) => onChange(changeTab(tabs, tab.id, change)),
            remove: () => onChange(tabs.filter(({ id }) => id !== tab.id)),
            edit: () => onEdit(tab.id),
          })
        }
      </SortableList>
      <Button variant="secondary" size="lg" onClick={() => onEdit("")}>
        <Plus aria-hidden />
        {t("Add tab")}
      </Button>
      <Button variant="ghost" onClick={() => onChange(createDefaultTabs())}>
        <RotateCcw aria-hidden />
        {t("Reset to default")}
      </Button>
    </>
  );
}

function Editor<V>(props: ListProps<V> & { id: string; onEnd: () => void }) {
  const { tabs, onChange, editor, id, onEnd } = props;
  return editor({
    initial: tabs.find((tab) => tab.id === id),
    autoFocusLabel: !isMobileDevice(),
    onSave(values) {
      // An edit is merged, so a field the editor does not give, such as `hidden`, survives. A new
      // tab goes to the end, and its `id` stands after the spread so that nothing in `values` can
      // replace it.
      onChange(id ? changeTab(tabs, id, values) : [...tabs, { ...values, id: `custom-${randomString(8)}` }]);
      onEnd();
    },
    onCancel: onEnd,
  });
}
