import type { ReactNode } from "react";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { Dialog, DialogContent } from "./Dialog.tsx";
import { Drawer, DrawerContent } from "./Drawer.tsx";
import "./ResponsiveDialog.css";

interface ResponsiveDialogProps {
  open: boolean;
  onOpenChange: (isOpen: boolean) => void;
  children: ReactNode;
}

/** A bottom drawer on small screens, a dialog elsewhere. */
export function ResponsiveDialog({ open, onOpenChange, children }: ResponsiveDialogProps) {
  const { isSmallScreen } = useScreenSize();
  return isSmallScreen ? (
    <Drawer open={open} onOpenChange={onOpenChange}>
      <DrawerContent className="responsive-drawer">
        <div className="responsive-drawer-body">{children}</div>
      </DrawerContent>
    </Drawer>
  ) : (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="responsive-dialog">{children}</DialogContent>
    </Dialog>
  );
}
