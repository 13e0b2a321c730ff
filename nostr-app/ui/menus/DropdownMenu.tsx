import { DropdownMenu as Kit } from "radix-ui";
import type { ComponentProps } from "react";
import { useModalEntry } from "../overlays/useModalEntry.ts";
import { useOpenState } from "../overlays/useOpenState.ts";
import { MenuList, useMenuList } from "./MenuList.tsx";
import { usePageScrollLock } from "./menuScrolling.ts";
import { leaveClosingToLayer, OutsideLayer } from "./OutsideLayer.tsx";
import "./Panel.css";

/** Back closes it, and so does a press beside it, which does nothing else. The page stays in its place meanwhile. */
export function DropdownMenu({
  open,
  defaultOpen,
  onOpenChange,
  children,
  ...props
}: ComponentProps<typeof Kit.Root>) {
  const { isOpen, changeOpen } = useOpenState({ open, defaultOpen, onOpenChange });
  useModalEntry(isOpen, () => changeOpen(false), { reportsRemoval: true });
  usePageScrollLock(isOpen);
  return (
    <Kit.Root {...props} open={isOpen} onOpenChange={changeOpen} modal={false}>
      {isOpen && <OutsideLayer onClose={() => changeOpen(false)} />}
      {children}
    </Kit.Root>
  );
}

export const DropdownMenuTrigger = Kit.Trigger;
export const DropdownMenuGroup = Kit.Group;
export const DropdownMenuRadioGroup = Kit.RadioGroup;

interface MenuPanelProps {
  /** Of the list in the panel: bound its height here. */
  className?: string | undefined;
  showScrollButtons?: boolean;
}

export function DropdownMenuContent({
  className,
  sideOffset = 4,
  showScrollButtons = false,
  children,
  ...props
}: ComponentProps<typeof Kit.Content> & MenuPanelProps) {
  const list = useMenuList();
  return (
    <Kit.Portal>
      <Kit.Content
        className="panel menu-panel"
        sideOffset={sideOffset}
        collisionPadding={10}
        onPointerDownOutside={leaveClosingToLayer}
        onAnimationEnd={list.measure}
        {...props}
      >
        <MenuList {...list} showScrollButtons={showScrollButtons} className={className}>
          {children}
        </MenuList>
      </Kit.Content>
    </Kit.Portal>
  );
}

export function DropdownMenuSubContent({
  className,
  showScrollButtons = true,
  children,
  ...props
}: ComponentProps<typeof Kit.SubContent> & MenuPanelProps) {
  const list = useMenuList();
  return (
    <Kit.Portal>
      <Kit.SubContent
        className="panel menu-panel"
        collisionPadding={10}
        onPointerDownOutside={leaveClosingToLayer}
        onAnimationEnd={list.measure}
        {...props}
      >
        <MenuList {...list} showScrollButtons={showScrollButtons} className={className}>
          {children}
        </MenuList>
      </Kit.SubContent>
    </Kit.Portal>
  );
}
