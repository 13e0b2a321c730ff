import type { ComponentProps, KeyboardEvent, MouseEvent } from "react";
import { isClickOnInteractiveElement } from "../../services/util/viewport.ts";
import { isRepeatedPress } from "../../ui/controls/repeatedPress.ts";
import { leaveOverlay } from "../../ui/overlays/modalManager.ts";
import { beganOnMedia } from "../media/mediaInteraction.ts";

interface ClickableCardProps extends Omit<ComponentProps<"div">, "onClick"> {
  onClick: (event: MouseEvent | KeyboardEvent) => void;
  /** Of the page that it opens, for who wants that in another tab. */
  getAddress?: () => string;
}

/** Whoever selects text in a card with the mouse ends with a click on it. */
function hasSelectionInside(card: Element): boolean {
  const selection = window.getSelection();
  return selection !== null && !selection.isCollapsed && selection.containsNode(card, true);
}

/** A box that opens a page, except for presses on what stands inside it. */
export function ClickableCard({ onClick, getAddress, ...props }: ClickableCardProps) {
  function open(event: MouseEvent | KeyboardEvent) {
    leaveOverlay(event.currentTarget);
    onClick(event);
  }

  /** The browser reports the middle button, and others, apart. */
  function handleClick(event: MouseEvent<HTMLDivElement>) {
    const isForOtherTab = event.button === 1 || event.ctrlKey || event.metaKey;
    if (event.button > 1 || (event.button === 1 && !getAddress)) return;
    // The second press of two was meant for what the first one has changed, such as a button that is gone now.
    if (isRepeatedPress() || isClickOnInteractiveElement(event)) return;
    if (beganOnMedia() || hasSelectionInside(event.currentTarget)) return;
    if (isForOtherTab && getAddress) window.open(getAddress(), "_blank", "noopener");
    else open(event);
  }

  function handleKeyDown(event: KeyboardEvent<HTMLDivElement>) {
    if (event.key === "Enter" && event.target === event.currentTarget) open(event);
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a role would hide the links and buttons inside the card
    <div
      // biome-ignore lint/a11y/noNoninteractiveTabindex: Enter opens it
      tabIndex={0}
      data-clickable-card
      onClick={handleClick}
      onAuxClick={handleClick}
      onKeyDown={handleKeyDown}
      {...props}
    />
  );
}
ClickableCard.displayName = "ClickableCard";
