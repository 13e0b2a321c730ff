import { LogoutQuestion } from "../../accounts/LogoutQuestion.tsx";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from "../../ui/overlays/AlertDialog.tsx";
import { Drawer, DrawerContent, DrawerDescription, DrawerTitle } from "../../ui/overlays/Drawer.tsx";
import { OverlayHeader } from "../../ui/overlays/OverlayParts.tsx";

interface LogoutDialogProps {
  open?: boolean;
  setOpen: (isOpen: boolean) => void;
}

/** Asks, then removes the current account from this device. */
export function LogoutDialog({ open = false, setOpen }: LogoutDialogProps) {
  const t = useMessages();
  const { isSmallScreen } = useScreenSize();
  const { account, removeAccount } = useNostr();
  const question = <LogoutQuestion account={account} />;

  function handleLogout() {
    if (!account) return;
    setOpen(false);
    void removeAccount(account);
  }

  return isSmallScreen ? (
    <Drawer open={open} onOpenChange={setOpen}>
      <DrawerContent title={t("Logout")}>
        <div className="drawer-question">
          <OverlayHeader>
            <DrawerTitle>{t("Logout")}</DrawerTitle>
            <DrawerDescription>{question}</DrawerDescription>
          </OverlayHeader>
          <Button variant="outline" size="lg" onClick={() => setOpen(false)}>
            {t("Cancel")}
          </Button>
          <Button variant="destructive" size="lg" onClick={handleLogout}>
            {t("Logout")}
          </Button>
        </div>
      </DrawerContent>
    </Drawer>
  ) : (
    <AlertDialog open={open} onOpenChange={setOpen}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>{t("Logout")}</AlertDialogTitle>
          <AlertDialogDescription>{question}</AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel>{t("Cancel")}</AlertDialogCancel>
          <AlertDialogAction variant="destructive" onClick={handleLogout}>
            {t("Logout")}
          </AlertDialogAction>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}
