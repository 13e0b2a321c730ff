import type { ReactNode } from "react";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Popover, PopoverContent, PopoverTrigger } from "../../ui/menus/Popover.tsx";
import { Drawer, DrawerContent, DrawerTitle } from "../../ui/overlays/Drawer.tsx";
import "./FilterPanel.css";

interface FilterPanelProps {
  open: boolean;
  onOpenChange: (isOpen: boolean) => void;
  title: string;
  icon: ReactNode;
  /** The filter differs from the usual. "dot" says so with a dot, "color" with the button's colour. */
  mark: "dot" | "color" | undefined;
  children: ReactNode;
}

/** A button beside the tabs of a list and what it opens: a drawer on small screens, a popover elsewhere. */
export function FilterPanel({ open, onOpenChange, title, icon, mark, children }: FilterPanelProps) {
  const { isSmallScreen } = useScreenSize();
  const button = (
    <Button
      variant="ghost"
      size="titlebar-icon"
      className="filter-button"
      data-mark={mark}
      title={title}
      aria-label={title}
      onClick={isSmallScreen ? () => onOpenChange(true) : undefined}
    >
      {icon}
    </Button>
  );
  if (isSmallScreen) {
    return (
      <>
        {button}
        <Drawer open={open} onOpenChange={onOpenChange}>
          <DrawerContent title={title}>
            <DrawerTitle className="filter-drawer-title">{title}</DrawerTitle>
            <div className="filter-panel filter-drawer">{children}</div>
          </DrawerContent>
        </Drawer>
      </>
    );
  }
  return (
    <Popover open={open} onOpenChange={onOpenChange}>
      <PopoverTrigger asChild>{button}</PopoverTrigger>
      <PopoverContent align="end" aria-label={title} className="filter-panel filter-popover">
        {children}
      </PopoverContent>
    </Popover>
  );
}
