import type { ReactNode } from "react";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { Dialog, DialogContent, DialogTitle } from "./Dialog.tsx";
import { Drawer, DrawerContent } from "./Drawer.tsx";
import "./ResponsiveDialog.css";

interface ResponsiveDialogProps {
  open: boolean;
  onOpenChange: (isOpen: boolean) => void;
  /** What a screen reader calls it. */
  title?: string | undefined;
  children: ReactNode;
}

/** A bottom drawer on small screens, a dialog elsewhere. */
export function ResponsiveDialog({ open, onOpenChange, title, children }: ResponsiveDialogProps) {
  const { isSmallScreen } = useScreenSize();
  return isSmallScreen ? (
    <Drawer open={open} onOpenChange={onOpenChange}>
      <DrawerContent className="responsive-drawer" {...(title && { title })}>
        <div className="responsive-drawer-body">{children}</div>
      </DrawerContent>
    </Drawer>
  ) : (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="responsive-dialog">
        {title && <DialogTitle className="responsive-dialog-title">{title}</DialogTitle>}
        {children}
      </DialogContent>
    </Dialog>
  );
}
