import { ArrowLeft } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Drawer, DrawerContent, DrawerTrigger } from "../../ui/overlays/Drawer.tsx";
import type { NoteOptionsListProps } from "./NoteOptionsMenu.tsx";
import type { NoteAction } from "./noteActions.ts";
import { useNoteMenuActions } from "./useNoteMenuActions.ts";

/** The options on small screens. */
export function NoteOptionsDrawer({ children, ...props }: NoteOptionsListProps & { children: ReactNode }) {
  const t = useMessages();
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

function NoteOptionsPages({ event, openDialog, onClose }: NoteOptionsListProps & { onClose: () => void }) {
  const actions = useNoteMenuActions(event, openDialog);
  const [openLabel, setOpenLabel] = useState("");
  const opened = actions.find(({ label, subActions }) => subActions && label === openLabel);

  /** The drawer is gone before anything else opens. */
  const closeAndRun = (run: NoteAction["run"]) => () => {
    onClose();
    run?.();
  };
  return (
    <div className="note-options-page">
      {opened ? (
        <>
          <button type="button" className="note-options-row" onClick={() => setOpenLabel("")}>
            <ArrowLeft aria-hidden className="note-options-back" />
            {opened.label}
          </button>
          <hr className="note-options-rule" />
          {opened.subActions?.map(({ key, label, run }) => (
            <button key={key} type="button" className="note-options-row" onClick={closeAndRun(run)}>
              {label}
            </button>
          ))}
        </>
      ) : (
        actions.map(({ label, icon: Icon, isDestructive, subActions, run }) => (
          <button
            key={label}
            type="button"
            className="note-options-row"
            data-destructive={isDestructive || undefined}
            onClick={subActions ? () => setOpenLabel(label) : closeAndRun(run)}
          >
            <Icon aria-hidden />
            {label}
          </button>
        ))
      )}
    </div>
  );
}
