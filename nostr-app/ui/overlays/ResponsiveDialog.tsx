import type { ReactNode } from "react";
import { Dialog, DialogContent, DialogTitle } from "./Dialog.tsx";
import { Drawer, DrawerContent } from "./Drawer.tsx";
import { useIsDrawer } from "./useIsDrawer.ts";
import "./ResponsiveDialog.css";

interface ResponsiveDialogProps {
  open: boolean;
  onOpenChange: (isOpen: boolean) => void;
  /** What a screen reader calls it. */
  title?: string | undefined;
  /** Opens while somebody does something else: no key that was meant for that may press a button. */
  isUnasked?: boolean;
  children: ReactNode;
}

function focusWindow(opening: Event): void {
  opening.preventDefault();
  if (opening.currentTarget instanceof HTMLElement) opening.currentTarget.focus();
}

/** A bottom drawer on small screens, a dialog elsewhere. */
export function ResponsiveDialog(props: ResponsiveDialogProps) {
  const { open, onOpenChange, title, isUnasked = false, children } = props;
  const isDrawer = useIsDrawer(open);
  const focusing = isUnasked && { onOpenAutoFocus: focusWindow };
  return isDrawer ? (
    <Drawer open={open} onOpenChange={onOpenChange}>
      <DrawerContent className="responsive-drawer" {...(title && { title })} {...focusing}>
        <div className="responsive-drawer-body">{children}</div>
      </DrawerContent>
    </Drawer>
  ) : (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="responsive-dialog" {...focusing}>
        {title && <DialogTitle className="only-spoken">{title}</DialogTitle>}
        {children}
      </DialogContent>
    </Dialog>
  );
}
