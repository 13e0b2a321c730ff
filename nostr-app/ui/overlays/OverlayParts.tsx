import type { Dialog } from "radix-ui";
import type { ComponentProps } from "react";
import { isComposing } from "../../services/util/isComposing.ts";
import { isRepeatedPress } from "../controls/repeatedPress.ts";
import { joinClasses } from "../joinClasses.ts";
import "./Overlay.css";

// Blocks that dialogs, alert dialogs and drawers lay out alike.

export function OverlayHeader({ className, ...props }: ComponentProps<"div">) {
  return <div className={joinClasses("overlay-header", className)} {...props} />;
}

/** The last button stands on top on a narrow screen. */
export function OverlayFooter({ className, ...props }: ComponentProps<"div">) {
  return <div className={joinClasses("overlay-footer", className)} {...props} />;
}

/** What lies above overlays: toasts, and whatever marks itself so. */
const ABOVE_OVERLAYS = "[data-sonner-toaster], [data-above-overlays]";

/**
 * Not every press beside an overlay is meant to close it: some things lie above it, and the second half of a double
 * click belongs to the button that has opened it.
 */
function keepOpenForOtherPresses(event: CustomEvent<{ originalEvent: Event }>): void {
  const { target } = event.detail.originalEvent;
  const isAbove = target instanceof Element && target.closest(ABOVE_OVERLAYS) !== null;
  if (isAbove || isRepeatedPress()) event.preventDefault();
}

type ClosingHandlers = Pick<ComponentProps<typeof Dialog.Content>, "onInteractOutside" | "onEscapeKeyDown">;

/** What would close a dialog or a drawer; its owner hears of it after that. */
export const createClosingHandlers = (owner: ClosingHandlers): ClosingHandlers => ({
  onInteractOutside(event) {
    keepOpenForOtherPresses(event);
    owner.onInteractOutside?.(event);
  },
  onEscapeKeyDown(event) {
    // It takes back a word of an input method, and closes nothing then.
    if (isComposing(event)) event.preventDefault();
    owner.onEscapeKeyDown?.(event);
  },
});
