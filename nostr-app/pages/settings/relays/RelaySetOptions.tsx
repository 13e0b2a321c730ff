/*
 * Gives a relay set its menu for renaming, copying a share link and deleting. One list of actions
 * feeds a drawer on small screens and a dropdown elsewhere, and both use the same trigger and the
 * same closing handler. Copying and deleting act as soon as they are chosen. Renaming is merely
 * noted at that moment and begins when the menu has closed and is about to hand back the focus.
 */
import { Ellipsis, Link, Pencil, Trash2 } from "lucide-react";
import { useRef, useState } from "react";
import { ActionDrawerRows } from "../../../notes/options/NoteOptionsDrawer.tsx";
import { ActionMenuItems } from "../../../notes/options/NoteOptionsMenu.tsx";
import type { NoteAction } from "../../../notes/options/noteActions.ts";
import { useFavoriteRelays } from "../../../providers/contexts/FavoriteRelaysContext.ts";
import { useScreenSize } from "../../../providers/contexts/ScreenSizeContext.ts";
import { copyText } from "../../../providers/copyText.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { toRelaySetShareUrl } from "../../../services/links.ts";
import type { RelaySet } from "../../../services/relays/relaySet.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from "../../../ui/menus/DropdownMenu.tsx";
import { Drawer, DrawerContent, DrawerTrigger } from "../../../ui/overlays/Drawer.tsx";
import { useRelaySetsSettingComponent } from "./RelaySetsSettingComponentProvider.tsx";

/** What can be done with a relay set as a whole. */
export function RelaySetOptions({ relaySet: { id, relayUrls } }: { relaySet: RelaySet }) {
  const t = useMessages();
  const { isSmallScreen } = useScreenSize();
  const { deleteRelaySet } = useFavoriteRelays();
  const { setRenamingRelaySetId } = useRelaySetsSettingComponent();
  const [isOpen, setIsOpen] = useState(false);
  // A ref, since nothing on screen depends on it and the closing handler must read the value just
  // written, without a render in between.
  const isRenameChosen = useRef(false);

  const actions: NoteAction[] = [
    {
      label: t("Rename"),
      icon: Pencil,
      // Leaves a mark for handleClosed. Showing the name field here would put it up while the menu
      // still has the focus to give back, and the field saves and ends when it loses focus.
      run: () => {
        isRenameChosen.current = true;
      },
    },
    { label: t("Copy share link"), icon: Link, run: () => copyText(toRelaySetShareUrl(relayUrls)) },
    { label: t("Delete"), icon: Trash2, isDestructive: true, run: () => deleteRelaySet(id) },
  ];
  /** A closing menu gives the focus back to its button, and the field for the name would be left at once. */
  function handleClosed(event: Event) {
    // Closing by Escape, a press outside or another action leaves the mark unset, so the focus
    // returns to the button as usual.
    if (!isRenameChosen.current) return;
    // Cleared so that the next closing without a choice doesn't start a renaming again.
    isRenameChosen.current = false;
    // Stops the menu's own focus return. The name field then takes the focus itself through
    // autoFocus when the id set below makes it appear.
    event.preventDefault();
    setRenamingRelaySetId(id);
  }
  const trigger = (
    <Button variant="ghost" size="icon" aria-label={t("Options")}>
      <Ellipsis aria-hidden />
    </Button>
  );
  return isSmallScreen ? (
    <Drawer open={isOpen} onOpenChange={setIsOpen}>
      <DrawerTrigger asChild>{trigger}</DrawerTrigger>
      <DrawerContent title={t("Options")} onCloseAutoFocus={handleClosed}>
        <ActionDrawerRows actions={actions} onClose={() => setIsOpen(false)} />
      </DrawerContent>
    </Drawer>
  ) : (
    <DropdownMenu open={isOpen} onOpenChange={setIsOpen}>
      <DropdownMenuTrigger asChild>{trigger}</DropdownMenuTrigger>
      <DropdownMenuContent align="end" onCloseAutoFocus={handleClosed}>
        <ActionMenuItems actions={actions} />
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
