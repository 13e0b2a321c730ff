import { Dialog as Kit } from "radix-ui";
import { type ComponentProps, type ReactNode, useContext, useDeferredValue, useState } from "react";
import { joinClasses } from "../joinClasses.ts";
import { isOpenedByKey, leadIntoPanel } from "../navigation/pageFocus.ts";
import { DrawerContext } from "./DrawerContext.ts";
import { FocusReturn } from "./FocusReturn.tsx";
import { DialogKitContext } from "./kits.ts";
import { createClosingHandlers } from "./OverlayParts.tsx";
import { OpenerStandIn, type PanelProps } from "./PanelOpener.ts";
import { useDrawerKeyboardInset } from "./useDrawerKeyboardInset.ts";
import { useSwipeToClose } from "./useSwipeToClose.ts";

export interface DrawerContentProps extends Omit<ComponentProps<typeof Kit.Content>, "ref"> {
  /** What a screen reader calls the panel. */
  title?: string;
  hideHandle?: boolean;
  /** Somebody types in it: phones show their keyboard only for a field that is there at the press. */
  hasField?: boolean;
}

/** Follows while the panel slides in, so that nothing in it keeps the press waiting. A key leads right into it. */
function AfterOpening({ children }: { children: ReactNode }) {
  return useDeferredValue(true, isOpenedByKey()) && children;
}

/** The panel of a drawer, with the kit around it. */
export function DrawerPanel({
  opener,
  isOpen,
  onClose,
  title = "Drawer",
  hideHandle = false,
  hasField = false,
  className,
  children,
  onInteractOutside,
  onEscapeKeyDown,
  ...props
}: DrawerContentProps & PanelProps) {
  const { direction, modal } = useContext(DrawerContext);
  const [panel, setPanel] = useState<HTMLDivElement | null>(null);
  const isBottom = direction === "bottom";
  useDrawerKeyboardInset(panel, isBottom);
  useSwipeToClose({ contentEl: panel, enabled: isBottom, onClose });

  return (
    <Kit.Root open={isOpen} onOpenChange={opener.changeOpen} modal={modal}>
      <Kit.Trigger asChild>
        <OpenerStandIn opener={opener} />
      </Kit.Trigger>
      <Kit.Portal>
        <Kit.Overlay className="overlay" />
        <Kit.Content
          ref={setPanel}
          className={joinClasses("drawer", className)}
          data-direction={direction}
          onOpenAutoFocus={leadIntoPanel}
          {...createClosingHandlers({ onInteractOutside, onEscapeKeyDown })}
          {...props}
        >
          <DialogKitContext value={Kit}>
            <FocusReturn />
            <Kit.Title className="only-spoken">{title}</Kit.Title>
            {isBottom && !hideHandle && <div className="drawer-handle" />}
            {hasField ? children : <AfterOpening>{children}</AfterOpening>}
          </DialogKitContext>
        </Kit.Content>
      </Kit.Portal>
    </Kit.Root>
  );
}
