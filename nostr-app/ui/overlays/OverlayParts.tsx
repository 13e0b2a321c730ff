import type { ComponentProps } from "react";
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

/** Toasts lie above every overlay: pressing one is no press beside the overlay. */
export function keepOpenUnderToasts(event: CustomEvent<{ originalEvent: Event }>): void {
  const { target } = event.detail.originalEvent;
  if (target instanceof Element && target.closest("[data-sonner-toaster]")) event.preventDefault();
}

/** Escape takes back a word of an input method, and closes nothing then. */
export function keepOpenWhileComposing(event: KeyboardEvent): void {
  if (event.isComposing) event.preventDefault();
}
