/*
 * Draws the options button of a note and keeps the dialogs that its entries open. The button sits
 * in a drawer on small screens and in a menu on others. An entry calls `openDialog` with a name,
 * and the state here then draws the dialog of that name beside the menu, so that it outlives the
 * menu's closing.
 */
import { Ellipsis } from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import { useState } from "react";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { joinClasses } from "../../ui/joinClasses.ts";
import { lazyDialog } from "../../ui/overlays/lazyDialog.tsx";
import { NoteOptionsDrawer } from "./NoteOptionsDrawer.tsx";
import { NoteOptionsMenu } from "./NoteOptionsMenu.tsx";
import "./NoteOptions.css";

/**
 * Both dialogs come by dynamic import, so their code isn't part of what a list of notes has to
 * load first.
 */
const NoteReportDialog = lazyDialog(async () => (await import("./NoteReportDialog.tsx")).NoteReportDialog);
const RawEventDialog = lazyDialog(async () => (await import("./RawEventDialog.tsx")).RawEventDialog);

interface NoteOptionsProps {
  event: NostrEvent;
  className?: string;
}

/** The button with all that can be done with a note besides answering it. */
export function NoteOptions({ event, className }: NoteOptionsProps) {
  const t = useMessages();
  const { isSmallScreen } = useScreenSize();
  // Closing turns { name: "raw", isOpen: true } into { name: "raw", isOpen: false }. The name
  // stays so that the dialog remains mounted and is told to close, instead of vanishing. An empty
  // name draws neither.
  const [dialog, setDialog] = useState({ name: "", isOpen: false });
  const openDialog = (name: string) => setDialog({ name, isOpen: true });
  const closeDialog = () => setDialog({ ...dialog, isOpen: false });
  // Both take the same props. If the screen crosses the limit, React mounts the other one anew.
  const Options = isSmallScreen ? NoteOptionsDrawer : NoteOptionsMenu;
  return (
    <>
      <Options event={event} openDialog={openDialog}>
        <Button
          variant="ghost"
          size="icon"
          className={joinClasses("note-options", className)}
          aria-label={t("Options")}
        >
          <Ellipsis aria-hidden />
        </Button>
      </Options>
      {dialog.name === "raw" && <RawEventDialog event={event} isOpen={dialog.isOpen} onClose={closeDialog} />}
      {dialog.name === "report" && (
        <NoteReportDialog event={event} isOpen={dialog.isOpen} onClose={closeDialog} />
      )}
    </>
  );
}
