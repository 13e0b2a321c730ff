import { type DropdownMenu as Kit, Slot } from "radix-ui";
import { type ComponentProps, type KeyboardEvent, type MouseEvent, type PointerEvent, useRef } from "react";
import type { DialogProps } from "../overlays/Dialog.tsx";
import { MenuKitContext, useKit } from "../overlays/kits.ts";
import { lazyDialog } from "../overlays/lazyDialog.tsx";
import { PanelOpenerContext, usePanelOpener, usePanelProps } from "../overlays/PanelOpener.ts";
import { useModalEntry } from "../overlays/useModalEntry.ts";
import { useOpenState } from "../overlays/useOpenState.ts";
import { usePanelOpening } from "../overlays/usePanelOpening.ts";
import { MenuList, useMenuList } from "./MenuList.tsx";
import type { MenuListLook } from "./MenuPanel.tsx";
import { usePageScrollLock } from "./menuScrolling.ts";
import { leaveClosingToLayer, OutsideLayer } from "./OutsideLayer.tsx";
import "./Panel.css";

const MenuPanel = lazyDialog(async () => (await import("./MenuPanel.tsx")).MenuPanel);

/** Back closes it, and so does a press beside it, which does nothing else. The page stays in its place meanwhile. */
export function DropdownMenu({ open, defaultOpen, onOpenChange, children }: DialogProps) {
  const { isOpen, changeOpen } = useOpenState({ open, defaultOpen, onOpenChange });
  useModalEntry(isOpen, () => changeOpen(false), { reportsRemoval: true });
  usePageScrollLock(isOpen);
  return (
    <PanelOpenerContext value={usePanelOpening(isOpen, changeOpen)}>
      {isOpen && <OutsideLayer onClose={() => changeOpen(false)} />}
      {children}
    </PanelOpenerContext>
  );
}

interface TriggerProps
  extends Omit<ComponentProps<"button">, "ref" | "onFocus" | "onKeyDown" | "onPointerDown"> {
  /** The child is the button. */
  asChild?: boolean;
}

/** A mouse opens the menu as soon as it presses. A finger may only want to scroll from here, so it has to let go. */
export function DropdownMenuTrigger({ asChild = false, onClick, ...props }: TriggerProps) {
  const { element, id, isOpen, changeOpen, comeNear } = usePanelOpener();
  const isByMouse = useRef(true);

  function handlePointerDown(event: PointerEvent) {
    isByMouse.current = event.pointerType === "mouse";
    if (!isByMouse.current || event.button !== 0 || event.ctrlKey) return;
    // The button would take the focus from the menu.
    if (!isOpen) event.preventDefault();
    changeOpen(!isOpen);
  }
  function handleClick(event: MouseEvent<HTMLButtonElement>) {
    onClick?.(event);
    // Screen readers and voices press without a pointer.
    const isBare = event.detail === 0 && !isOpen;
    if (isByMouse.current && !isBare) return;
    // The click of a mouse ends on the menu's layer. Neither may press what lies around the button.
    event.stopPropagation();
    changeOpen(!isOpen);
  }
  function handleKeyDown(event: KeyboardEvent) {
    if (!["Enter", " ", "ArrowDown"].includes(event.key)) return;
    event.preventDefault();
    changeOpen(event.key === "ArrowDown" || !isOpen);
  }
  const Part = asChild ? Slot.Root : "button";
  return (
    <Part
      id={id}
      type="button"
      aria-haspopup="menu"
      aria-expanded={isOpen}
      data-state={isOpen ? "open" : "closed"}
      {...props}
      ref={(button: HTMLElement | null) => {
        element.current = button;
      }}
      onClick={handleClick}
      onFocus={comeNear}
      onPointerDown={handlePointerDown}
      onKeyDown={handleKeyDown}
    />
  );
}

export function DropdownMenuContent(props: ComponentProps<typeof Kit.Content> & MenuListLook) {
  const panel = usePanelProps();
  return panel && <MenuPanel {...props} {...panel} />;
}

export function DropdownMenuSubContent({
  className,
  showScrollButtons = true,
  children,
  ...props
}: ComponentProps<typeof Kit.SubContent> & MenuListLook) {
  const { Portal, SubContent } = useKit(MenuKitContext);
  const list = useMenuList();
  return (
    <Portal>
      <SubContent
        className="panel menu-panel"
        collisionPadding={10}
        onPointerDownOutside={leaveClosingToLayer}
        onAnimationEnd={list.measure}
        {...props}
      >
        <MenuList {...list} showScrollButtons={showScrollButtons} className={className}>
          {children}
        </MenuList>
      </SubContent>
    </Portal>
  );
}
