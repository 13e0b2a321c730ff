/*
 * Shows a box in the browser's top layer and keeps it beside an anchor. Opening, new content and a
 * new anchor all lead to one request for the next animation frame, where the card is measured, its
 * position computed by a pure function and the result written to its style. The anchor outlasts
 * closing, so a later opening can do without one.
 */
import { Component } from "../../ui/drawing/component.ts";

/**
 * In viewport coordinates, as the card is fixed there.
 */
export interface AnchorRect {
  left: number;
  top: number;
  bottom: number;
}
export interface Size {
  width: number;
  height: number;
}
export interface AnchoredPosition {
  x: number;
  y: number;
  maxWidth: number;
  maxHeight: number;
  placement: "bottom" | "top";
}

/**
 * Stand in when the card measures zero, for instance while it has no content yet.
 */
const DEFAULT_WIDTH_PX = 300;
const DEFAULT_HEIGHT_PX = 200;

/** Places a card below its anchor, or above it where that fits better, inside the viewport with a margin. */
export function computeAnchoredPosition(
  anchor: AnchorRect,
  card: Size,
  viewport: Size,
  { offset = 4, padding = 16 }: { offset?: number; padding?: number } = {},
): AnchoredPosition {
  const maxWidth = Math.max(0, viewport.width - 2 * padding);
  const width = Math.min(card.width, maxWidth);
  // Room left after the gap to the anchor and the margin at the edge; it is negative when the
  // anchor lies too close to that edge.
  const spaceBelow = viewport.height - anchor.bottom - offset - padding;
  const spaceAbove = anchor.top - offset - padding;
  // Below wins when the card fits there or when there is at least as much room as above.
  const placement = card.height <= spaceBelow || spaceBelow >= spaceAbove ? "bottom" : "top";
  const maxHeight = Math.max(0, placement === "bottom" ? spaceBelow : spaceAbove);
  // A card placed above counts with its capped height, so that its lower edge still ends just over
  // the anchor.
  const height = Math.min(card.height, maxHeight);
  // The left margin wins over the right one: on a page 320 wide, a card of 300 shrinks to 288 and
  // starts at 16.
  return {
    x: Math.max(padding, Math.min(anchor.left, viewport.width - padding - width)),
    y: placement === "bottom" ? anchor.bottom + offset : anchor.top - offset - height,
    maxWidth,
    maxHeight,
    placement,
  };
}

/** A box that floats above the page beside an anchor and follows its own content; its owner opens and closes it. */
export class FloatingCard extends Component {
  #anchor: AnchorRect | null = null;
  #contentWatcher: MutationObserver | null = null;
  #frame: number | null = null;
  #isBuilt = false;

  get isOpen(): boolean {
    return this.matches(":popover-open");
  }

  connectedCallback(): void {
    if (this.#isBuilt || !this.isConnected) return;
    this.#isBuilt = true;
    // A manual popover isn't closed by a click elsewhere or by Escape; that is left to the owner.
    this.popover = "manual";
    // A width set before the card joins the page is kept.
    const width = this.style.width || `${DEFAULT_WIDTH_PX}px`;
    Object.assign(this.style, {
      position: "fixed",
      inset: "0 auto auto 0",
      margin: "0",
      padding: "0",
      border: "0",
      background: "transparent",
      overflow: "visible",
      width,
      height: "auto",
    });
    this.dataset.state = "closed";
  }

  disconnectedCallback(): void {
    this.#stopWatching();
    if (this.#frame !== null) cancelAnimationFrame(this.#frame);
    this.#frame = null;
  }

  /**
   * May be called on an open card, which then only takes the new anchor and is placed again.
   */
  open(anchorRect?: AnchorRect): void {
    if (anchorRect) this.#anchor = anchorRect;
    if (!this.isOpen) {
      // Shown but unseen, so that it can be measured before it is placed.
      this.style.visibility = "hidden";
      this.showPopover();
      this.dataset.state = "open";
    }
    if (!this.#contentWatcher) {
      this.#contentWatcher = new MutationObserver(() => this.reposition());
      // Attributes are left out on purpose: placing the card writes its own style, which would
      // otherwise trigger the next placement without end.
      this.#contentWatcher.observe(this, { childList: true, characterData: true, subtree: true });
    }
    this.reposition();
  }

  reposition(anchorRect?: AnchorRect): void {
    if (anchorRect) this.#anchor = anchorRect;
    // Several calls before the next frame share one placement, which uses the latest anchor.
    this.#frame ??= requestAnimationFrame(() => {
      this.#frame = null;
      this.#place();
    });
  }

  /**
   * A frame still pending does no harm, because placing ends at once when the card is closed.
   */
  close(): void {
    this.#stopWatching();
    if (this.isOpen) this.hidePopover();
    this.dataset.state = "closed";
  }

  #stopWatching(): void {
    this.#contentWatcher?.disconnect();
    this.#contentWatcher = null;
  }

  #place(): void {
    if (!this.isOpen || !this.#anchor) return;
    // Limits of the last placement would hide how large the content has grown.
    this.style.maxWidth = "";
    this.style.maxHeight = "";
    const measured = this.getBoundingClientRect();
    const card = {
      width: measured.width || Number.parseFloat(this.style.width) || DEFAULT_WIDTH_PX,
      height: measured.height || DEFAULT_HEIGHT_PX,
    };
    const position = computeAnchoredPosition(this.#anchor, card, {
      width: window.innerWidth,
      height: window.innerHeight,
    });
    // The card sits at the viewport's corner, so the shift equals its position; whole pixels keep
    // text sharp.
    this.style.transform = `translate(${Math.round(position.x)}px, ${Math.round(position.y)}px)`;
    this.style.maxWidth = `${position.maxWidth}px`;
    this.style.maxHeight = `${position.maxHeight}px`;
    this.dataset.placement = position.placement;
    // Shown only now, so it never flashes at the corner.
    this.style.visibility = "visible";
  }
}
FloatingCard.register();
