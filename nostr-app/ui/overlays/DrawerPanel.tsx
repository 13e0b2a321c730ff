import { Dialog as Kit } from "radix-ui";
import { type ComponentProps, useContext, useState } from "react";
import { joinClasses } from "../joinClasses.ts";
import { keepFocusUnlessByKey } from "../navigation/pageFocus.ts";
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
}

/** The panel of a drawer, with the kit around it. */
export function DrawerPanel({
  opener,
  isOpen,
  onClose,
  title = "Drawer",
  hideHandle = false,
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
          onOpenAutoFocus={keepFocusUnlessByKey}
          {...createClosingHandlers({ onInteractOutside, onEscapeKeyDown })}
          {...props}
        >
          <DialogKitContext value={Kit}>
            <FocusReturn />
            <Kit.Title className="drawer-hidden-title">{title}</Kit.Title>
            {isBottom && !hideHandle && <div className="drawer-handle" />}
            {children}
          </DialogKitContext>
        </Kit.Content>
      </Kit.Portal>
    </Kit.Root>
  );
}
