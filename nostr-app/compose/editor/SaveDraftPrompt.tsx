import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import {
  AlertDialog,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from "../../ui/overlays/AlertDialog.tsx";
import { Drawer, DrawerContent, DrawerDescription, DrawerTitle } from "../../ui/overlays/Drawer.tsx";

interface SaveDraftPromptProps {
  open: boolean;
  /** Until that has ended nothing else can be chosen. */
  isSaving: boolean;
  onSave: () => void;
  onDiscard: () => void;
  /** Also what Back and Escape mean. */
  onKeepEditing: () => void;
}

export function SaveDraftPrompt(props: SaveDraftPromptProps) {
  const { open, isSaving, onSave, onDiscard, onKeepEditing } = props;
  const t = useMessages();
  const { isSmallScreen } = useScreenSize();
  const handleOpenChange = (isOpen: boolean) => !isOpen && open && !isSaving && onKeepEditing();
  const title = t("Save as draft?");
  const text = t("Your changes will be saved to the drafts box.");
  const save = (
    <Button disabled={isSaving} aria-busy={isSaving} onClick={onSave}>
      {t("Save")}
    </Button>
  );
  const keepEditing = (
    <Button variant="outline" disabled={isSaving} onClick={onKeepEditing}>
      {t("Keep editing")}
    </Button>
  );
  const discard = (
    <Button variant="destructive" disabled={isSaving} onClick={onDiscard}>
      {t("Discard")}
    </Button>
  );
  return isSmallScreen ? (
    <Drawer open={open} onOpenChange={handleOpenChange}>
      <DrawerContent title={title} className="save-draft-drawer">
        <DrawerTitle>{title}</DrawerTitle>
        <DrawerDescription>{text}</DrawerDescription>
        {save}
        {keepEditing}
        {discard}
      </DrawerContent>
    </Drawer>
  ) : (
    <AlertDialog open={open} onOpenChange={handleOpenChange}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>{title}</AlertDialogTitle>
          <AlertDialogDescription>{text}</AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          {keepEditing}
          {discard}
          {save}
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}
