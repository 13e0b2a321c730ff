/*
 * Shows the actions of a note as rows in a drawer. The outer component owns whether the drawer is
 * open, the middle one works out the actions, and the exported list of rows can serve any other
 * actions, given a way to close its drawer. An entry with sub-actions leads to a second page in
 * the same drawer, with a row on top that leads back.
 */
import { ArrowLeft } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Drawer, DrawerContent, DrawerTrigger } from "../../ui/overlays/Drawer.tsx";
import { DrawerRow, DrawerRows } from "../../ui/overlays/DrawerRows.tsx";
import type { NoteOptionsListProps } from "./NoteOptionsMenu.tsx";
import type { NoteAction } from "./noteActions.ts";
import { useNoteMenuActions } from "./useNoteMenuActions.ts";

/** The options on small screens. */
export function NoteOptionsDrawer({ children, ...props }: NoteOptionsListProps & { children: ReactNode }) {
  const t = useMessages();
  // Held here, not left to the drawer, because a chosen row has to close it from code.
  const [isOpen, setIsOpen] = useState(false);
  return (
    <Drawer open={isOpen} onOpenChange={setIsOpen}>
      <DrawerTrigger asChild>{children}</DrawerTrigger>
      <DrawerContent className="note-options-drawer" title={t("Options")}>
        <NoteOptionsPages {...props} onClose={() => setIsOpen(false)} />
      </DrawerContent>
    </Drawer>
  );
}

/**
 * The hook for the actions is called here, below DrawerContent, so that it runs where that content
 * is rendered and not along with each button.
 */
function NoteOptionsPages({ event, openDialog, onClose }: NoteOptionsListProps & { onClose: () => void }) {
  return <ActionDrawerRows actions={useNoteMenuActions(event, openDialog)} onClose={onClose} />;
}

/** What there is to choose from behind an entry takes the place of the list. */
export function ActionDrawerRows({ actions, onClose }: { actions: NoteAction[]; onClose: () => void }) {
  // The label of the entry whose choices are shown; empty for the list itself.
  const [openLabel, setOpenLabel] = useState("");
  // Looked up at each drawing, so the page shows current choices even when `actions` is a new
  // array. If the entry has gone, nothing is found and the list comes back. This needs labels that
  // differ within a list.
  const opened = actions.find(({ label, subActions }) => subActions && label === openLabel);

  /** The drawer is gone before anything else opens. */
  const closeAndRun = (run: NoteAction["run"]) => () => {
    // An action without `run` just closes the drawer.
    onClose();
    run?.();
  };
  // `isFirst` isn't read here: groups follow each other without a line, and the only rule parts
  // the way back from the choices.
  return (
    <DrawerRows>
      {opened ? (
        <>
          <DrawerRow onClick={() => setOpenLabel("")}>
            <ArrowLeft aria-hidden className="note-options-back" />
            {opened.label}
          </DrawerRow>
          <hr className="note-options-rule" />
          {opened.subActions?.map(({ key, label, run }) => (
            <DrawerRow key={key} onClick={closeAndRun(run)}>
              {label}
            </DrawerRow>
          ))}
        </>
      ) : (
        actions.map(({ label, icon: Icon, isDestructive, subActions, run }) => (
          <DrawerRow
            key={label}
            isDestructive={isDestructive}
            onClick={subActions ? () => setOpenLabel(label) : closeAndRun(run)}
          >
            <Icon aria-hidden />
            {label}
          </DrawerRow>
        ))
      )}
    </DrawerRows>
  );
}
