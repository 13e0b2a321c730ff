/*
 * Puts content into a Radix scroll area with a styled bar. `className` and other props go to the
 * outer frame, `ref` to the viewport within.
 */
import { ScrollArea as Kit } from "radix-ui";
import type { ComponentProps } from "react";
import { joinClasses } from "../joinClasses.ts";
import "./ScrollArea.css";

interface ScrollAreaProps extends ComponentProps<typeof Kit.Root> {
  /**
   * Goes to the bar that `ScrollArea` adds itself.
   */
  scrollBarClassName?: string;
}

/** `ref` gets the element that scrolls. */
export function ScrollArea({ className, scrollBarClassName, ref, children, ...props }: ScrollAreaProps) {
  return (
    <Kit.Root className={joinClasses("scroll-area", className)} {...props}>
      <Kit.Viewport ref={ref} className="scroll-area-view">
        {children}
      </Kit.Viewport>
      <ScrollBar className={scrollBarClassName} />
      <Kit.Corner />
    </Kit.Root>
  );
}

/**
 * Vertical unless `orientation` says otherwise, as is the default of the kit.
 */
export function ScrollBar({ className, ...props }: ComponentProps<typeof Kit.Scrollbar>) {
  return (
    <Kit.Scrollbar className={joinClasses("scroll-bar", className)} {...props}>
      <Kit.Thumb className="scroll-bar-thumb" />
    </Kit.Scrollbar>
  );
}
