import { closeWithAnimation, isBackdropClick } from "../../core/page/dialogHelpers.ts";
import { type ScrollLockLease, scrollLocks } from "../../core/page/scrollLocks.ts";
import { addFromModule, isMobileViewport, MOBILE_VIEWPORT } from "../../core/utils.ts";
import { Component, getChildrenFragment } from "../../ui/drawing/component.ts";
import { Connection } from "../../ui/drawing/connection.ts";

export interface SidebarCloseOptions {
  restoreScroll?: boolean;
  animate?: boolean;
}

/** The side navigation: a drawer on narrow viewports, a plain column on wide ones. */
export class AnimatedSidebar extends Component {
  isOpen = false;
  scrollLock: ScrollLockLease | null = null;
  #dialog: HTMLDialogElement | null = null;
  #restoreScroll = true;
  #connection = new Connection();
  #dragToDismiss: { cleanup: () => void } | null | undefined = null;

  connectedCallback(): void {
    if (!this.isConnected) return;
    this.#dialog ??= this.#build();
    this.#connection.listen(window.matchMedia(MOBILE_VIEWPORT), "change", () => {
      if (!isMobileViewport()) void this.close({ animate: false });
    });
  }

  disconnectedCallback(): void {
    this.#connection.end();
    this.#onClosed();
  }

  open(): void {
    if (!this.#dialog || this.isOpen || !isMobileViewport()) return;
    this.isOpen = true;
    this.scrollLock ??= scrollLocks.acquire({ target: this });
    this.#dialog.showModal();
    const dialog = this.#dialog;
    void addFromModule(
      () => import("../../core/page/dragHelpers.ts"),
      ({ enableDragToDismiss }) => {
        if (!this.isOpen || this.#dragToDismiss) return;
        this.#dragToDismiss = enableDragToDismiss(dialog, {
          direction: "left",
          allowOppositeStretch: true,
          onDismiss: () => void this.close(),
        });
      },
    );
  }

  async close({ restoreScroll = true, animate = true }: SidebarCloseOptions = {}): Promise<void> {
    if (!this.#dialog || !this.isOpen) return;
    this.#restoreScroll = restoreScroll;
    if (animate) {
      await closeWithAnimation(this.#dialog);
    } else {
      delete this.#dialog.dataset.closing;
      this.#dialog.inert = false;
      this.#dialog.close();
    }
    // The page must be back at its place before the caller goes on; the dialog's own event comes later.
    if (!this.#dialog.open) this.#onClosed();
  }

  #build(): HTMLDialogElement {
    this.dataset.dialogWrapper = "";
    const dialog = document.createElement("dialog");
    dialog.className = "sidebar";
    dialog.ariaLabel = "Menu";
    const content = document.createElement("div");
    content.className = "sidebar-content";
    content.append(getChildrenFragment(this));
    dialog.append(content);
    this.append(dialog);
    dialog.addEventListener("click", (event) => {
      if (isBackdropClick(event)) void this.close();
    });
    dialog.addEventListener("cancel", (event) => {
      event.preventDefault();
      void this.close();
    });
    dialog.addEventListener("close", () => this.#onClosed());
    return dialog;
  }

  #onClosed(): void {
    this.isOpen = false;
    // Else the way a swipe has moved the drawer out stays on the column of a window that turns wide.
    this.#dragToDismiss?.cleanup();
    this.#dragToDismiss = null;
    this.scrollLock?.release({ restoreScroll: this.#restoreScroll });
    this.scrollLock = null;
    this.#restoreScroll = true;
  }
}
AnimatedSidebar.register();
