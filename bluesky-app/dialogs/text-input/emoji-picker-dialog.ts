import { isBackdropClick } from "../../core/page/dialogHelpers.ts";
import { type ScrollLockLease, scrollLocks } from "../../core/page/scrollLocks.ts";
import { hasKeyboardInput, loadModule, loadOnce } from "../../core/utils.ts";
import { Component } from "../../ui/drawing/component.ts";

/** Room between the picker and its button, and between the picker and the edges of the screen. */
const MARGIN_PX = 8;
const EMOJI_DATA_URL = "/emoji-data/en.json";

const loadPicker = loadOnce(() => loadModule(() => import("emoji-picker-element")));

/** Never fails: without the picker the dialog stays empty, and the next one tries again. */
const loadPickerComponent = (): Promise<unknown> =>
  loadPicker().catch((error: unknown) => console.error("Failed to load the emoji picker", error));

export interface EmojiSelectDetail {
  emoji: string;
}

interface Placement {
  anchor: Pick<DOMRect, "top" | "bottom" | "left">;
  size: { width: number; height: number };
  viewport: { width: number; height: number };
}

/** Above the anchor when there is room, else below it, else as low as the screen allows. */
export function placePicker({ anchor, size, viewport }: Placement): { top: number; left: number } {
  const lowest = Math.max(MARGIN_PX, viewport.height - size.height - MARGIN_PX);
  const above = anchor.top - size.height - MARGIN_PX;
  const below = anchor.bottom + MARGIN_PX;
  const fitsBelow = below + size.height + MARGIN_PX <= viewport.height;
  const rightmost = Math.max(MARGIN_PX, viewport.width - size.width - MARGIN_PX);
  const fitsRight = anchor.left + size.width + MARGIN_PX <= viewport.width;
  return {
    top: above >= MARGIN_PX ? above : fitsBelow ? below : lowest,
    left: fitsRight ? anchor.left : rightmost,
  };
}

/** Offers the emoji next to the button that asked for them; it stays open until its host closes it. */
export class EmojiPickerDialog extends Component {
  isOpen = false;
  #anchor: HTMLElement | null = null;
  #overlay: HTMLDialogElement | null = null;
  #scrollLock: ScrollLockLease | null = null;
  #placing: AbortController | null = null;

  connectedCallback(): void {
    void loadPickerComponent();
  }

  disconnectedCallback(): void {
    if (!this.isConnected) this.close();
  }

  open(anchor: HTMLElement = this): void {
    if (this.isOpen) return;
    this.isOpen = true;
    this.#anchor = anchor;
    const overlay = this.#createOverlay();
    this.#overlay = overlay;
    document.body.append(overlay);
    overlay.showModal();
    this.#scrollLock = scrollLocks.acquire({ target: this });
    void loadPickerComponent().then(() => {
      if (this.#overlay !== overlay) return;
      this._positionPicker();
      this.#placing = new AbortController();
      window.addEventListener("resize", () => this._positionPicker(), { signal: this.#placing.signal });
      // On a phone this would only bring the keyboard up over the emoji.
      const search = overlay.querySelector("emoji-picker")?.shadowRoot?.querySelector("input");
      if (hasKeyboardInput()) search?.focus();
    });
  }

  close(): void {
    const overlay = this.#overlay;
    if (!overlay) return;
    this.#placing?.abort();
    if (overlay.open) overlay.close();
    this._finishClose(overlay);
  }

  #createOverlay(): HTMLDialogElement {
    const overlay = document.createElement("dialog");
    overlay.className = "emoji-picker-dialog-host";
    overlay.ariaLabel = "Emoji";
    overlay.style.visibility = "hidden";
    const picker = document.createElement("emoji-picker");
    // Without this the kit would ask a public server for its data.
    picker.setAttribute("data-source", EMOJI_DATA_URL);
    picker.addEventListener("emoji-click", ({ detail }) => {
      if (!detail.unicode) return;
      const chosen: EmojiSelectDetail = { emoji: detail.unicode };
      this.dispatchEvent(new CustomEvent("select", { detail: chosen }));
    });
    overlay.append(picker);
    overlay.addEventListener("click", (event) => {
      if (isBackdropClick(event)) this.close();
    });
    overlay.addEventListener("cancel", (event) => {
      event.preventDefault();
      this.close();
    });
    // The platform may close it without having asked.
    overlay.addEventListener("close", () => this._finishClose(overlay));
    return overlay;
  }

  _positionPicker(): void {
    const overlay = this.#overlay;
    if (!overlay || !this.#anchor) return;
    const { offsetWidth: width, offsetHeight: height } = overlay;
    const { top, left } = placePicker({
      anchor: this.#anchor.getBoundingClientRect(),
      size: { width, height },
      viewport: { width: window.innerWidth, height: window.innerHeight },
    });
    Object.assign(overlay.style, { top: `${top}px`, left: `${left}px`, visibility: "" });
  }

  _finishClose(overlay: HTMLDialogElement): void {
    if (this.#overlay !== overlay) return;
    this.#placing?.abort();
    overlay.remove();
    this.#overlay = null;
    this.#anchor = null;
    this.#scrollLock?.release();
    this.#scrollLock = null;
    this.isOpen = false;
  }
}
EmojiPickerDialog.register();
