/*
 * Shows the draft lists in a drawer on small screens and in a dialog on others. Whether it is open
 * is kept in the draft box context, which this component reads and asks to close. The lists are
 * handed the title component that belongs to the overlay around them.
 */
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { lazyContent } from "../../ui/navigation/lazyPage.tsx";
import { Dialog, DialogContent, DialogTitle } from "../../ui/overlays/Dialog.tsx";
import { Drawer, DrawerContent, DrawerTitle } from "../../ui/overlays/Drawer.tsx";
import { useDraftBox } from "./DraftBoxContext.ts";
import { loadDraftLists } from "./loadDraftLists.ts";
import "./DraftsPanel.css";

/**
 * Made once, outside the component: created during a render it would be a new type each time and
 * lose its state.
 */
const DraftLists = lazyContent(loadDraftLists);

/** The box with what the user has put aside and what relays have not taken. */
export function DraftsPanel() {
  const t = useMessages();
  const { isSmallScreen } = useScreenSize();
  const { open, closeDraftBox } = useDraftBox();
  // Only closing is passed on; opening has to come through the context.
  const handleOpenChange = (isOpen: boolean) => !isOpen && closeDraftBox();

  return isSmallScreen ? (
    <Drawer open={open} onOpenChange={handleOpenChange}>
      <DrawerContent title={t("Drafts")} className="drafts-drawer">
        <DraftLists Title={DrawerTitle} />
      </DrawerContent>
    </Drawer>
  ) : (
    <Dialog open={open} onOpenChange={handleOpenChange}>
      <DialogContent className="drafts-dialog">
        <DraftLists Title={DialogTitle} />
      </DialogContent>
    </Dialog>
  );
}
