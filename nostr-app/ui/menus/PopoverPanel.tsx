import { Popover as Kit } from "radix-ui";
import type { ComponentProps } from "react";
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
  ...props
}: ComponentProps<typeof Kit.Content> & PanelProps) {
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
          onPointerDownOutside={leaveClosingToLayer}
          {...props}
        />
      </Kit.Portal>
    </Kit.Root>
  );
}
