import { Popover as Kit } from "radix-ui";
import { type ComponentProps, useRef } from "react";
import { joinClasses } from "../joinClasses.ts";
import { leadIntoPanel } from "../navigation/pageFocus.ts";
import { OpenerStandIn, type PanelProps } from "../overlays/PanelOpener.ts";
import { leaveClosingToLayer } from "./OutsideLayer.tsx";

/** The panel of a popover, with the kit around it. */
export function PopoverPanel({
  opener,
  isOpen,
  onClose: _,
  className,
  align = "center",
  sideOffset = 4,
  onCloseAutoFocus,
  ...props
}: ComponentProps<typeof Kit.Content> & PanelProps) {
  // Set once the focus has moved outside the open panel, so that closing doesn't pull it back to
  // the trigger.
  const isFocusElsewhere = useRef(false);

  /** The page may have been scrolled meanwhile: the kit would scroll it back to the trigger. */
  function returnFocus(event: Event) {
    // The caller's handler goes first: by preventing the default it keeps the focus from returning
    // here.
    onCloseAutoFocus?.(event);
    if (!event.defaultPrevented && !isFocusElsewhere.current)
      opener.element.current?.focus({ preventScroll: true });
    // Prevented in each case, or the kit would move the focus itself. The flag is cleared for the
    // next opening.
    event.preventDefault();
    isFocusElsewhere.current = false;
  }
  return (
    <Kit.Root open={isOpen} onOpenChange={opener.changeOpen} modal={false}>
      <Kit.Trigger asChild>
        <OpenerStandIn opener={opener} />
      </Kit.Trigger>
      <Kit.Portal>
        <Kit.Content
          className={joinClasses("panel popover-panel", className)}
          align={align}
          sideOffset={sideOffset}
          collisionPadding={10}
          onOpenAutoFocus={leadIntoPanel}
          onCloseAutoFocus={returnFocus}
          onPointerDownOutside={leaveClosingToLayer}
          onFocusOutside={() => {
            isFocusElsewhere.current = true;
          }}
          {...props}
        />
      </Kit.Portal>
    </Kit.Root>
  );
}
