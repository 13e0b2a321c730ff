/*
 * One button serves both directions. For somebody not yet muted it is the trigger of a drawer on
 * small screens or of a menu elsewhere, where the kind of mute is chosen; for somebody muted it
 * acts at once. Every action passes through the login check and then through a named run, whose
 * name also drives the spinner.
 */
import { useState } from "react";
import { ActionDrawerRows } from "../../notes/options/NoteOptionsDrawer.tsx";
import { ActionMenuItems } from "../../notes/options/NoteOptionsMenu.tsx";
import { getMuteActions } from "../../notes/options/noteActions.ts";
import { useMuteList } from "../../providers/contexts/MuteListContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useIsRunning } from "../../providers/hooks/useIsRunning.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { runOnce } from "../../services/util/singleRuns.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from "../../ui/menus/DropdownMenu.tsx";
import { Drawer, DrawerContent, DrawerTrigger } from "../../ui/overlays/Drawer.tsx";
import { Spinner } from "../../ui/Spinner.tsx";
import "./mutes.css";

/** Mutes somebody, in private or for all to see, or ends that. */
export function MuteButton({ pubkey }: { pubkey: string }) {
  const t = useMessages();
  const { isSmallScreen } = useScreenSize();
  const { pubkey: ownPubkey, checkLogin } = useNostr();
  const muteList = useMuteList();
  // Holds both keys, so that runs for other people or under another account do not count as this
  // one. The watcher below and runOnce must use the same name, or the spinner would miss the run.
  const runName = `mute ${ownPubkey} ${pubkey}`;
  const isBusy = useIsRunning(runName);
  const [isOpen, setIsOpen] = useState(false);
  // Nothing is drawn for the logged-out or for one's own key. This return has to stay below the
  // hooks, which React needs in the same order on each render.
  if (!ownPubkey || pubkey === ownPubkey) return null;

  const isMuted = muteList.mutePubkeySet.has(pubkey);
  const actions = getMuteActions(pubkey, muteList).map((action) => ({
    ...action,
    isFirst: false,
    // The login check comes outside, so the run begins only once checkLogin calls back.
    run: () => checkLogin(() => runOnce(runName, async () => action.run?.())),
  }));
  // The click handler is set only for somebody muted, where the first action is run directly.
  // Otherwise the surrounding trigger supplies the click.
  const button = (
    <Button
      variant={isMuted ? "secondary" : "destructive"}
      className="mute-button"
      disabled={isBusy || muteList.changing}
      aria-busy={isBusy}
      {...(isMuted && { onClick: actions[0]?.run })}
    >
      {isBusy ? <Spinner /> : t(isMuted ? "Unmute" : "Mute")}
    </Button>
  );
  if (isMuted) return button;
  return isSmallScreen ? (
    <Drawer open={isOpen} onOpenChange={setIsOpen}>
      <DrawerTrigger asChild>{button}</DrawerTrigger>
      <DrawerContent title={t("Mute")}>
        <ActionDrawerRows actions={actions} onClose={() => setIsOpen(false)} />
      </DrawerContent>
    </Drawer>
  ) : (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>{button}</DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <ActionMenuItems actions={actions} />
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
