import { Dialog as Kit } from "radix-ui";
import { type ComponentProps, type ReactNode, useContext, useMemo, useState } from "react";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import { joinClasses } from "../joinClasses.ts";
import { isOpenedByKey, keepFocusUnlessByKey } from "../navigation/pageFocus.ts";
import { DrawerContext, type DrawerDirection } from "./DrawerContext.ts";
import { FocusReturn } from "./FocusReturn.tsx";
import { keepOpenForOtherPresses, keepOpenWhileComposing } from "./OverlayParts.tsx";
import { useDrawerKeyboardInset } from "./useDrawerKeyboardInset.ts";
import { useModalEntry } from "./useModalEntry.ts";
import { useOpenState } from "./useOpenState.ts";
import { useSwipeToClose } from "./useSwipeToClose.ts";
import "./Overlay.css";
import "./Drawer.css";

interface DrawerProps {
  open?: boolean;
  defaultOpen?: boolean;
  onOpenChange?: (isOpen: boolean) => void;
  direction?: DrawerDirection;
  modal?: boolean;
  children?: ReactNode;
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
  const getChangeOpen = useLatest(changeOpen);
  useModalEntry(isOpen, () => changeOpen(false), { reportsRemoval: true });

  function handleOpenChange(isAskedOpen: boolean) {
    // Otherwise the on-screen keyboard stays in front of the panel.
    const mustLeaveField = isAskedOpen && direction === "bottom" && !isOpenedByKey();
    if (mustLeaveField && document.activeElement instanceof HTMLElement) document.activeElement.blur();
    changeOpen(isAskedOpen);
  }

  const value = useMemo(
    () => ({ direction, closeDrawer: () => getChangeOpen()(false) }),
    [direction, getChangeOpen],
  );
  return (
    <DrawerContext value={value}>
      <Kit.Root open={isOpen} onOpenChange={handleOpenChange} modal={modal}>
        {children}
      </Kit.Root>
    </DrawerContext>
  );
}

export const DrawerTrigger = Kit.Trigger;
export const DrawerClose = Kit.Close;

interface DrawerContentProps extends Omit<ComponentProps<typeof Kit.Content>, "ref"> {
  /** What a screen reader calls the panel. */
  title?: string;
  hideHandle?: boolean;
}

export function DrawerContent({
  title = "Drawer",
  hideHandle = false,
  className,
  children,
  onInteractOutside,
  onEscapeKeyDown,
  ...props
}: DrawerContentProps) {
  const { direction, closeDrawer } = useContext(DrawerContext);
  const [panel, setPanel] = useState<HTMLDivElement | null>(null);
  const isBottom = direction === "bottom";
  useDrawerKeyboardInset(panel, isBottom);
  useSwipeToClose({ contentEl: panel, enabled: isBottom, onClose: closeDrawer });

  return (
    <Kit.Portal>
      <Kit.Overlay className="overlay" />
      <Kit.Content
        ref={setPanel}
        className={joinClasses("drawer", className)}
        data-direction={direction}
        aria-describedby={undefined}
        onOpenAutoFocus={keepFocusUnlessByKey}
        onInteractOutside={(event) => {
          keepOpenForOtherPresses(event);
          onInteractOutside?.(event);
        }}
        onEscapeKeyDown={(event) => {
          keepOpenWhileComposing(event);
          onEscapeKeyDown?.(event);
        }}
        {...props}
      >
        <FocusReturn />
        <Kit.Title className="drawer-hidden-title">{title}</Kit.Title>
        {isBottom && !hideHandle && <div className="drawer-handle" />}
        {children}
      </Kit.Content>
    </Kit.Portal>
  );
}

export function DrawerTitle({ className, ...props }: ComponentProps<"h2">) {
  return <h2 className={joinClasses("overlay-title", className)} {...props} />;
}

export function DrawerDescription({ className, ...props }: ComponentProps<typeof Kit.Description>) {
  return <Kit.Description className={joinClasses("overlay-description", className)} {...props} />;
}
