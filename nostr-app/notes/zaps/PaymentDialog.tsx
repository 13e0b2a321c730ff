import type { MouseEvent, ReactNode } from "react";
import { UserAvatar } from "../../accounts/people/UserAvatar.tsx";
import { Username } from "../../accounts/people/Username.tsx";
import { mayBeForeign } from "../../ui/controls/foreignPresses.ts";
import { isRepeatedPress } from "../../ui/controls/repeatedPress.ts";
import { leadIntoPanel } from "../../ui/navigation/pageFocus.ts";
import { Dialog, DialogContent, DialogTitle } from "../../ui/overlays/Dialog.tsx";
import { Drawer, DrawerContent, DrawerTitle } from "../../ui/overlays/Drawer.tsx";
import { useIsDrawer } from "../../ui/overlays/useIsDrawer.ts";
import "./ZapDialog.css";

interface PaymentDialogProps {
  open: boolean;
  setOpen: (isOpen: boolean) => void;
  /** Stands before the name of who gets the money. */
  title: string;
  pubkey: string;
  children: ReactNode;
}

/**
 * The dialog may open under the pointer: a double click on what opens it must not pay. Nor must a press or a key that was
 * meant for another site's window.
 */
function dropUnmeantClick(click: MouseEvent): void {
  const isUnmeant = mayBeForeign() || (click.detail > 0 && isRepeatedPress());
  if (!isUnmeant) return;
  click.preventDefault();
  click.stopPropagation();
}

/** Never leaves in doubt whom one pays. */
export function PaymentDialog({ open, setOpen, title, pubkey, children }: PaymentDialogProps) {
  const isDrawer = useIsDrawer(open);
  const heading = (
    <span className="zap-title">
      <span aria-hidden={isDrawer}>{title}</span>
      <UserAvatar userId={pubkey} size="small" />
      <Username userId={pubkey} className="zap-title-name" />
    </span>
  );
  return isDrawer ? (
    <Drawer open={open} onOpenChange={setOpen}>
      <DrawerContent title={title} className="zap-drawer" onClickCapture={dropUnmeantClick}>
        <DrawerTitle saysMore>{heading}</DrawerTitle>
        {children}
      </DrawerContent>
    </Drawer>
  ) : (
    <Dialog open={open} onOpenChange={setOpen}>
      <DialogContent onOpenAutoFocus={leadIntoPanel} onClickCapture={dropUnmeantClick}>
        <DialogTitle>{heading}</DialogTitle>
        {children}
      </DialogContent>
    </Dialog>
  );
}
