import { Popover as Kit } from "radix-ui";
import type { ComponentProps } from "react";
import { joinClasses } from "../joinClasses.ts";
import { keepFocusUnlessByKey } from "../navigation/pageFocus.ts";
import { useModalEntry } from "../overlays/useModalEntry.ts";
import { useOpenState } from "../overlays/useOpenState.ts";
import { leaveClosingToLayer, OutsideLayer } from "./OutsideLayer.tsx";
import "./Panel.css";

/** Back closes it, and so does a press beside it, which does nothing else. The page can still be scrolled. */
export function Popover({
  open,
  defaultOpen,
  onOpenChange,
  children,
  ...props
}: ComponentProps<typeof Kit.Root>) {
  const { isOpen, changeOpen } = useOpenState({ open, defaultOpen, onOpenChange });
  useModalEntry(isOpen, () => changeOpen(false), { reportsRemoval: true });
  return (
    <Kit.Root {...props} open={isOpen} onOpenChange={changeOpen} modal={false}>
      {isOpen && <OutsideLayer onClose={() => changeOpen(false)} />}
      {children}
    </Kit.Root>
  );
}

export const PopoverTrigger = Kit.Trigger;
export const PopoverAnchor = Kit.Anchor;

/** Takes the focus only when a key has opened it. */
export function PopoverContent({
  className,
  align = "center",
  sideOffset = 4,
  ...props
}: ComponentProps<typeof Kit.Content>) {
  return (
    <Kit.Portal>
      <Kit.Content
        className={joinClasses("panel popover-panel", className)}
        align={align}
        sideOffset={sideOffset}
        collisionPadding={10}
        onOpenAutoFocus={keepFocusUnlessByKey}
        onPointerDownOutside={leaveClosingToLayer}
        {...props}
      />
    </Kit.Portal>
  );
}
