import { Check, ChevronDown } from "lucide-react";
import { Select as Kit } from "radix-ui";
import type { ComponentProps } from "react";
import { joinClasses } from "../joinClasses.ts";
import { leaveClosingToLayer, OutsideLayer } from "../menus/OutsideLayer.tsx";
import { useModalEntry } from "../overlays/useModalEntry.ts";
import { useOpenState } from "../overlays/useOpenState.ts";
import "../DropdownMenuItems.css";
import "../menus/Panel.css";
import "./Select.css";

/** Back closes its list, and so does a press beside it, which does nothing else. */
export function Select({
  open,
  defaultOpen,
  onOpenChange,
  children,
  ...props
}: ComponentProps<typeof Kit.Root>) {
  const { isOpen, changeOpen } = useOpenState({ open, defaultOpen, onOpenChange });
  useModalEntry(isOpen, () => changeOpen(false), { reportsRemoval: true });
  return (
    <Kit.Root {...props} open={isOpen} onOpenChange={changeOpen}>
      {isOpen && <OutsideLayer onClose={() => changeOpen(false)} />}
      {children}
    </Kit.Root>
  );
}

export const SelectValue = Kit.Value;

export function SelectTrigger({ className, children, ...props }: ComponentProps<typeof Kit.Trigger>) {
  return (
    <Kit.Trigger className={joinClasses("select-trigger", className)} {...props}>
      {children}
      <ChevronDown className="select-chevron" aria-hidden />
    </Kit.Trigger>
  );
}

export function SelectContent({ className, children, ...props }: ComponentProps<typeof Kit.Content>) {
  return (
    <Kit.Portal>
      <Kit.Content
        className={joinClasses("panel select-panel", className)}
        position="popper"
        sideOffset={4}
        collisionPadding={10}
        onPointerDownOutside={leaveClosingToLayer}
        {...props}
      >
        <Kit.Viewport className="select-list">{children}</Kit.Viewport>
      </Kit.Content>
    </Kit.Portal>
  );
}

export function SelectItem({ className, children, ...props }: ComponentProps<typeof Kit.Item>) {
  return (
    <Kit.Item className={joinClasses("menu-item", className)} data-inset {...props}>
      <Kit.ItemIndicator className="menu-item-indicator">
        <Check aria-hidden />
      </Kit.ItemIndicator>
      <Kit.ItemText>{children}</Kit.ItemText>
    </Kit.Item>
  );
}
