import { DropdownMenu as Kit } from "radix-ui";
import type { ComponentProps } from "react";
import { MenuKitContext } from "../overlays/kits.ts";
import { OpenerStandIn, type PanelProps } from "../overlays/PanelOpener.ts";
import { MenuList, useMenuList } from "./MenuList.tsx";
import { leaveClosingToLayer } from "./OutsideLayer.tsx";

export interface MenuListLook {
  /** Of the list in the panel: bound its height here. */
  className?: string | undefined;
  showScrollButtons?: boolean;
}

/** The panel of a menu, with the kit around it. */
export function MenuPanel({
  opener,
  isOpen,
  onClose: _,
  className,
  sideOffset = 4,
  showScrollButtons = false,
  children,
  ...props
}: ComponentProps<typeof Kit.Content> & MenuListLook & PanelProps) {
  // Measured when the panel's animation ends, as its size is final then. Props are spread last, so
  // a caller's own animation handler would replace this one.
  const list = useMenuList();
  return (
    <Kit.Root open={isOpen} onOpenChange={opener.changeOpen} modal={false}>
      <Kit.Trigger asChild>
        <OpenerStandIn opener={opener} />
      </Kit.Trigger>
      <Kit.Portal>
        <Kit.Content
          className="panel menu-panel"
          aria-labelledby={opener.id}
          sideOffset={sideOffset}
          collisionPadding={10}
          onPointerDownOutside={leaveClosingToLayer}
          onAnimationEnd={list.measure}
          {...props}
        >
          <MenuKitContext value={Kit}>
            <MenuList {...list} showScrollButtons={showScrollButtons} className={className}>
              {children}
            </MenuList>
          </MenuKitContext>
        </Kit.Content>
      </Kit.Portal>
    </Kit.Root>
  );
}
