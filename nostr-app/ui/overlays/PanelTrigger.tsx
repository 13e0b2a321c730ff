import { Slot } from "radix-ui";
import type { ComponentProps, MouseEvent } from "react";
import { usePanelOpener } from "./PanelOpener.ts";

interface PanelTriggerProps extends Omit<ComponentProps<"button">, "ref"> {
  /** The child is the button. */
  asChild?: boolean;
}

/** The button that opens a popover, a dialog or a drawer, and closes it again. */
export function PanelTrigger({ asChild = false, onClick, ...props }: PanelTriggerProps) {
  const { element, isOpen, changeOpen } = usePanelOpener();

  function handleClick(event: MouseEvent<HTMLButtonElement>) {
    onClick?.(event);
    if (!event.defaultPrevented) changeOpen(!isOpen);
  }
  const Part = asChild ? Slot.Root : "button";
  return (
    <Part
      type="button"
      aria-haspopup="dialog"
      aria-expanded={isOpen}
      data-state={isOpen ? "open" : "closed"}
      {...props}
      ref={(button: HTMLElement | null) => {
        element.current = button;
      }}
      onClick={handleClick}
    />
  );
}
