import type { Dialog as Kit } from "radix-ui";
import { type ComponentProps, useCallback, useMemo } from "react";
import { joinClasses } from "../joinClasses.ts";
import { isOpenedByKey } from "../navigation/pageFocus.ts";
import type { DialogProps } from "./Dialog.tsx";
import { DrawerContext, type DrawerDirection } from "./DrawerContext.ts";
import type { DrawerContentProps } from "./DrawerPanel.tsx";
import { DialogKitContext, useKit } from "./kits.ts";
import { lazyDialog } from "./lazyDialog.tsx";
import { PanelOpenerContext, usePanelProps } from "./PanelOpener.ts";
import { PanelTrigger } from "./PanelTrigger.tsx";
import { useModalEntry } from "./useModalEntry.ts";
import { useOpenState } from "./useOpenState.ts";
import { usePanelOpening } from "./usePanelOpening.ts";
import "./Overlay.css";
import "./Drawer.css";

const DrawerPanel = lazyDialog(async () => (await import("./DrawerPanel.tsx")).DrawerPanel);
export const loadDrawerCode = DrawerPanel.load;

interface DrawerProps extends DialogProps {
  direction?: DrawerDirection;
  modal?: boolean;
}

/** A panel that slides in from an edge. Back closes it; the owner hears false once more after each closing. */
export function Drawer({
  open,
  defaultOpen,
  onOpenChange,
  direction = "bottom",
  modal = true,
  children,
}: DrawerProps) {
  const { isOpen, changeOpen } = useOpenState({ open, defaultOpen, onOpenChange });
  useModalEntry(isOpen, () => changeOpen(false), { reportsRemoval: true });

  const handleOpenChange = useCallback(
    (isAskedOpen: boolean) => {
      // Otherwise the on-screen keyboard stays in front of the panel.
      const mustLeaveField = isAskedOpen && direction === "bottom" && !isOpenedByKey();
      if (mustLeaveField && document.activeElement instanceof HTMLElement) document.activeElement.blur();
      changeOpen(isAskedOpen);
    },
    [direction, changeOpen],
  );
  const value = useMemo(() => ({ direction, modal }), [direction, modal]);
  return (
    <DrawerContext value={value}>
      <PanelOpenerContext value={usePanelOpening(isOpen, handleOpenChange)}>{children}</PanelOpenerContext>
    </DrawerContext>
  );
}

export const DrawerTrigger = PanelTrigger;

export function DrawerContent(props: DrawerContentProps) {
  const panel = usePanelProps();
  return panel && <DrawerPanel {...props} {...panel} />;
}

export function DrawerClose(props: ComponentProps<typeof Kit.Close>) {
  const { Close } = useKit(DialogKitContext);
  return <Close {...props} />;
}

interface DrawerTitleProps extends ComponentProps<"h2"> {
  /** It isn't only the panel's own title, which screen readers have already. */
  saysMore?: boolean;
}

export function DrawerTitle({ saysMore = false, className, ...props }: DrawerTitleProps) {
  return <h2 className={joinClasses("overlay-title", className)} aria-hidden={!saysMore} {...props} />;
}

export function DrawerDescription({ className, ...props }: ComponentProps<typeof Kit.Description>) {
  const { Description } = useKit(DialogKitContext);
  return <Description className={joinClasses("overlay-description", className)} {...props} />;
}
