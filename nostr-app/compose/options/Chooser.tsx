/*
 * Offers a list of things to tick behind a button, as a drawer on small screens and as a dropdown
 * menu elsewhere. The caller passes the same items for both. A context tells the items which of
 * the two they are in, and they render as drawer rows or as menu items accordingly. The ticks
 * themselves are the caller's state.
 */
import { Check } from "lucide-react";
import { createContext, type ReactNode, useContext } from "react";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { DropdownMenuCheckboxItem, DropdownMenuSeparator } from "../../ui/DropdownMenuItems.tsx";
import { joinClasses } from "../../ui/joinClasses.ts";
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from "../../ui/menus/DropdownMenu.tsx";
import { Drawer, DrawerClose, DrawerContent, DrawerTitle, DrawerTrigger } from "../../ui/overlays/Drawer.tsx";
import { DrawerRow, DrawerRows } from "../../ui/overlays/DrawerRows.tsx";
import "./Chooser.css";

interface ChooserProps {
  /** What is chosen here. */
  title: string;
  /** What is chosen now, on the button. */
  label: ReactNode;
  disabled?: boolean;
  className?: string;
  /** `CheckMenuItem`s and `ChooserSeparator`s. */
  children: ReactNode;
}

/**
 * False without a provider, so the menu needs none and just the drawer sets it.
 */
const IsInDrawerContext = createContext(false);

/** A button with a list to tick in: a drawer on small screens, a menu elsewhere. */
export function Chooser({ title, label, disabled = false, className, children }: ChooserProps) {
  const { isSmallScreen } = useScreenSize();
  const button = (
    <Button
      variant="ghost"
      title={title}
      disabled={disabled}
      className={joinClasses("chooser-button", className)}
    >
      {label}
    </Button>
  );
  // The children stand outside the context here and so take their menu form.
  if (!isSmallScreen) {
    return (
      <DropdownMenu>
        <DropdownMenuTrigger asChild>{button}</DropdownMenuTrigger>
        <DropdownMenuContent align="start" showScrollButtons className="chooser-menu">
          {children}
        </DropdownMenuContent>
      </DropdownMenu>
    );
  }
  return (
    <Drawer>
      <DrawerTrigger asChild>{button}</DrawerTrigger>
      <DrawerContent title={title} className="chooser-drawer">
        <DrawerTitle className="chooser-title">{title}</DrawerTitle>
        <DrawerRows>
          <IsInDrawerContext value>{children}</IsInDrawerContext>
        </DrawerRows>
      </DrawerContent>
    </Drawer>
  );
}

interface CheckMenuItemProps {
  checked: boolean;
  onCheckedChange: (isChecked: boolean) => void;
  disabled?: boolean;
  /** For a list in which one thing is chosen: the list stays open otherwise. */
  closesList?: boolean;
  children: ReactNode;
}

/**
 * Both forms report the opposite of checked when pressed. So in a list with one choice, pressing
 * the ticked row gives false, and the caller must decide what that means.
 */
export function CheckMenuItem(props: CheckMenuItemProps) {
  const { checked, onCheckedChange, disabled = false, closesList = false, children } = props;
  const isInDrawer = useContext(IsInDrawerContext);
  // Menu and drawer work the opposite way round: a menu closes on a selection unless the event is
  // prevented, while a drawer stays open unless the row is wrapped in DrawerClose.
  if (!isInDrawer) {
    return (
      <DropdownMenuCheckboxItem
        checked={checked}
        disabled={disabled}
        onCheckedChange={onCheckedChange}
        onSelect={(event) => !closesList && event.preventDefault()}
      >
        <span className="chooser-item">{children}</span>
      </DropdownMenuCheckboxItem>
    );
  }
  const row = (
    <DrawerRow aria-pressed={checked} disabled={disabled} onClick={() => onCheckedChange(!checked)}>
      <span className="chooser-check">{checked && <Check aria-hidden />}</span>
      <span className="chooser-item">{children}</span>
    </DrawerRow>
  );
  // With asChild the row itself becomes the closing button, instead of a button within another
  // one. Its own onClick still reports the change.
  return closesList ? <DrawerClose asChild>{row}</DrawerClose> : row;
}

/**
 * The menu's separator belongs inside a menu, so the drawer gets a plain rule instead.
 */
export function ChooserSeparator() {
  return useContext(IsInDrawerContext) ? <hr className="chooser-line" /> : <DropdownMenuSeparator />;
}
