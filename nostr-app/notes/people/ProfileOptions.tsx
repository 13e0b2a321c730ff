import { Copy, Ellipsis } from "lucide-react";
import { useState } from "react";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { type MuteList, useMuteList } from "../../providers/contexts/MuteListContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { copyText } from "../../providers/copyText.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { pubkeyToNpub } from "../../services/events/userIds.ts";
import { Button } from "../../ui/controls/Button.tsx";
import type { ButtonLook } from "../../ui/controls/buttonVariants.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from "../../ui/menus/DropdownMenu.tsx";
import { Drawer, DrawerContent, DrawerTrigger } from "../../ui/overlays/Drawer.tsx";
import { ActionDrawerRows } from "../options/NoteOptionsDrawer.tsx";
import { ActionMenuItems } from "../options/NoteOptionsMenu.tsx";
import { getMuteActions, type NoteAction } from "../options/noteActions.ts";
import "./ProfileOptions.css";

interface ProfileOptionsProps extends ButtonLook {
  pubkey: string;
  /** "note-options" fits the end of a row. */
  triggerStyle?: "default" | "note-options";
}

/** What the user can do about somebody. */
function getProfileActions(pubkey: string, isLoggedIn: boolean, muteList: MuteList): NoteAction[] {
  const copy = () => copyText(pubkeyToNpub(pubkey) ?? "");
  return [
    { label: lookupMessage("Copy user ID"), icon: Copy, run: copy },
    ...(isLoggedIn ? getMuteActions(pubkey, muteList) : []),
  ];
}

/** The button with what can be done about somebody besides following. */
export function ProfileOptions({
  pubkey,
  variant = "secondary",
  size = "icon",
  triggerStyle = "default",
}: ProfileOptionsProps) {
  const t = useMessages();
  const { isSmallScreen } = useScreenSize();
  const { pubkey: ownPubkey } = useNostr();
  const muteList = useMuteList();
  const [isOpen, setIsOpen] = useState(false);
  if (pubkey === ownPubkey) return null;

  const title = t("Profile options");
  const actions = isOpen ? getProfileActions(pubkey, ownPubkey !== null, muteList) : [];
  const isBare = triggerStyle === "note-options";
  const trigger = (
    <Button
      variant={isBare ? "ghost" : variant}
      size={size}
      className={joinClasses("profile-options", isBare ? "profile-options-bare" : undefined)}
      aria-label={title}
      onClick={(event) => event.stopPropagation()}
    >
      <Ellipsis aria-hidden />
    </Button>
  );
  return isSmallScreen ? (
    <Drawer open={isOpen} onOpenChange={setIsOpen}>
      <DrawerTrigger asChild>{trigger}</DrawerTrigger>
      <DrawerContent title={title} onClick={(event) => event.stopPropagation()}>
        <ActionDrawerRows actions={actions} onClose={() => setIsOpen(false)} />
      </DrawerContent>
    </Drawer>
  ) : (
    <DropdownMenu open={isOpen} onOpenChange={setIsOpen}>
      <DropdownMenuTrigger asChild>{trigger}</DropdownMenuTrigger>
      <DropdownMenuContent align="end" onClick={(event) => event.stopPropagation()}>
        <ActionMenuItems actions={actions} />
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
