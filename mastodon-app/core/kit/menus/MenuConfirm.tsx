import { type ClickEvent, MenuItem, type MenuProps } from "@szhsin/react-menu";
import type { ComponentChildren, VNode } from "preact";
import { cloneElement } from "preact";
import { DirectionalSubMenu } from "./DirectionalSubMenu.tsx";
import { ViewportMenu } from "./ViewportMenu.tsx";

/** What menus and submenus have in common. */
type PlaceProps = Pick<
  MenuProps,
  | "align"
  | "arrow"
  | "direction"
  | "gap"
  | "menuClassName"
  | "menuStyle"
  | "onMenuChange"
  | "overflow"
  | "position"
  | "shift"
>;

export interface MenuConfirmProps extends PlaceProps {
  /** Stands in a menu itself. */
  subMenu?: boolean;
  /** Of a menu item; a button says so itself. */
  disabled?: boolean;
  /** False where this press needs no question: unblocking, where blocking asks. */
  confirm?: boolean;
  confirmLabel?: ComponentChildren;
  menuItemClassName?: string;
  /** Under the question */
  menuFooter?: ComponentChildren;
  /** More answers */
  menuExtras?: ComponentChildren;
  onClick?: (event: ClickEvent | MouseEvent) => void;
  /** The trigger: a button, or the content of a menu item */
  children: VNode;
}

/** Asks before it acts: the trigger opens a small menu whose first item is the action. */
export function MenuConfirm({
  subMenu = false,
  disabled,
  confirm = true,
  confirmLabel,
  menuItemClassName,
  menuFooter,
  menuExtras,
  onClick,
  children,
  ...props
}: MenuConfirmProps) {
  if (!confirm) {
    if (subMenu) {
      return (
        <MenuItem className={menuItemClassName} disabled={disabled} onClick={onClick}>
          {children}
        </MenuItem>
      );
    }
    return onClick ? cloneElement(children, { onClick }) : children;
  }
  const menuProps = {
    direction: "bottom",
    overflow: "auto",
    gap: -8,
    shift: 8,
    menuClassName: "menu-emphasized",
    ...props,
  } as const;
  const content = (
    <>
      <MenuItem className={menuItemClassName} onClick={onClick}>
        {confirmLabel}
      </MenuItem>
      {menuExtras}
      {menuFooter}
    </>
  );
  return subMenu ? (
    <DirectionalSubMenu openTrigger="clickOnly" label={children} disabled={disabled} {...menuProps}>
      {content}
    </DirectionalSubMenu>
  ) : (
    <ViewportMenu menuButton={children} {...menuProps}>
      {content}
    </ViewportMenu>
  );
}
