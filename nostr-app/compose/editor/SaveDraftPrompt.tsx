/*
 * Asks what is to become of a text whose editor is being closed: save it, discard it or go on
 * writing. It keeps no state: the parent opens and closes it through `open` and acts on the three
 * callbacks. Small screens get a drawer and others an alert dialog, with the same title, text,
 * Save and Discard in both.
 */
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import {
  AlertDialog,
  AlertDialogCancel,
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
  /** A draft that is saved now would lack the files. */
  isUploading?: boolean;
  onSave: () => void;
  onDiscard: () => void;
  /** Also what Back and Escape mean. */
  onKeepEditing: () => void;
}

export function SaveDraftPrompt(props: SaveDraftPromptProps) {
  const { open, isSaving, isUploading = false, onSave, onDiscard, onKeepEditing } = props;
  const t = useMessages();
  const { isSmallScreen } = useScreenSize();
  // Both overlays report each change here, and only a wish to close an open question counts as
  // "keep editing". While a save runs, Escape is ignored, so the answer can't change halfway. The
  // dialog's Cancel button has no handler of its own and relies on this, while the drawer's button
  // calls `onKeepEditing` directly.
  const handleOpenChange = (isOpen: boolean) => !isOpen && open && !isSaving && onKeepEditing();
  const title = t("Save as draft?");
  const text = t(isUploading ? "Uploading..." : "Your changes will be saved to the drafts box.");
  // A running upload blocks only this button: discarding and going on stay possible.
  const save = (
    <Button disabled={isSaving || isUploading} aria-busy={isSaving} onClick={onSave}>
      {t("Save")}
    </Button>
  );
  const discard = (
    <Button variant="destructive" disabled={isSaving} onClick={onDiscard}>
      {t("Discard")}
    </Button>
  );
  return isSmallScreen ? (
    <Drawer open={open} onOpenChange={handleOpenChange}>
      {/* It takes the focus from the text, or the on-screen keyboard would stay in front of it. */}
      <DrawerContent title={title} className="save-draft-drawer" onOpenAutoFocus={() => {}}>
        <DrawerTitle>{title}</DrawerTitle>
        <DrawerDescription>{text}</DrawerDescription>
        {save}
        <Button variant="outline" disabled={isSaving} onClick={onKeepEditing}>
          {t("Keep editing")}
        </Button>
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
          <AlertDialogCancel disabled={isSaving}>{t("Keep editing")}</AlertDialogCancel>
          {discard}
          {save}
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}
