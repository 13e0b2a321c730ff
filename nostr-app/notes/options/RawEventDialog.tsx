/*
 * Shows an event as indented JSON in a dialog that scrolls both ways.
 */
import type { NostrEvent } from "nostr-tools/core";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { ScrollArea, ScrollBar } from "../../ui/controls/ScrollArea.tsx";
import { Dialog, DialogContent, DialogHeader, DialogTitle } from "../../ui/overlays/Dialog.tsx";
import "./RawEventDialog.css";

interface RawEventDialogProps {
  event: NostrEvent;
  isOpen: boolean;
  onClose: () => void;
}

/** The event as relays hold it. */
export function RawEventDialog({ event, isOpen, onClose }: RawEventDialogProps) {
  // JSON.stringify skips keys that are symbols, so marks that nostr-tools keeps on an event under
  // a symbol don't appear. The text runs from left to right even in languages written the other
  // way, or brackets and quotes would change places.
  const t = useMessages();
  return (
    <Dialog open={isOpen} onOpenChange={(isAskedOpen) => !isAskedOpen && onClose()}>
      <DialogContent className="raw-event">
        <DialogHeader>
          <DialogTitle>{t("Raw Event")}</DialogTitle>
        </DialogHeader>
        <ScrollArea className="raw-event-area">
          <pre className="raw-event-text" dir="ltr">
            {JSON.stringify(event, null, 2)}
          </pre>
          <ScrollBar orientation="horizontal" />
        </ScrollArea>
      </DialogContent>
    </Dialog>
  );
}
