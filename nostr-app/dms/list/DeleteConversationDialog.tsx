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
import "./DeleteConversationDialog.css";

interface DeleteConversationDialogProps {
  open: boolean;
  setOpen: (isOpen: boolean) => void;
  onConfirm: () => void;
}

export function DeleteConversationDialog({ open, setOpen, onConfirm }: DeleteConversationDialogProps) {
  const t = useMessages();
  const { isSmallScreen } = useScreenSize();
  const title = t("Delete conversation");
  const text = t(
    "Are you sure you want to delete this conversation? All messages will be permanently removed from this device.",
  );
  if (isSmallScreen) {
    return (
      <Drawer open={open} onOpenChange={setOpen}>
        <DrawerContent title={title}>
          <div className="delete-conversation">
            <DrawerTitle>{title}</DrawerTitle>
            <DrawerDescription>{text}</DrawerDescription>
            <Button variant="destructive" size="lg" onClick={onConfirm}>
              {t("Delete")}
            </Button>
            <Button variant="outline" size="lg" onClick={() => setOpen(false)}>
              {t("Cancel")}
            </Button>
          </div>
        </DrawerContent>
      </Drawer>
    );
  }
  return (
    <AlertDialog open={open} onOpenChange={setOpen}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>{title}</AlertDialogTitle>
          <AlertDialogDescription>{text}</AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel>{t("Cancel")}</AlertDialogCancel>
          <AlertDialogAction variant="destructive" onClick={onConfirm}>
            {t("Delete")}
          </AlertDialogAction>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}
