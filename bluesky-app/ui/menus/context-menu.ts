/*
 * Builds a modal dialog around the element's children and keeps it for as long as the element
 * lives. Opening takes a scroll lock, shows and places the dialog and starts listening for drags
 * and a change of layout; the dialog's close event, or removal from the page, undoes this in one
 * shared release. Children added to the element later are moved into the dialog's body by an
 * observer. The element has to be in the document before it is opened.
 */
import { closeWithAnimation } from "../../core/page/dialogHelpers.ts";
import { enableDragToDismiss } from "../../core/page/dragHelpers.ts";
import { type ScrollLockLease, scrollLocks } from "../../core/page/scrollLocks.ts";
import { hapticsImpactLight, isMobileViewport, MOBILE_VIEWPORT } from "../../core/utils.ts";
import { Component, getChildrenFragment } from "../drawing/component.ts";
import { Connection } from "../drawing/connection.ts";
import "./context-menu-item.ts";
import "./context-menu-item-group.ts";
import "./context-menu-label.ts";

const MARGIN_PX = 8;

interface Structure {
  container: HTMLElement;
  dialog: HTMLDialogElement;
  body: HTMLElement;
}

/**
 * Comments and blank text, such as the markers that lit-html leaves, don't count as new contents.
 */
function isVisibleContent(node: Node): boolean {
  return node instanceof Element || (node instanceof Text && node.data.trim() !== "");
}

/** Leads the keyboard from choice to choice, and round at the ends. */
function moveFocus(event: KeyboardEvent, menu: HTMLElement): void {
  const choices = [...menu.querySelectorAll<HTMLElement>("button:not(:disabled), a[href]")];
  const current = choices.findIndex((choice) => choice === document.activeElement);
  const targets: Record<string, number> = {
    ArrowDown: current + 1,
    ArrowUp: current < 0 ? -1 : current - 1,
    Home: 0,
    End: -1,
  };
  const target = targets[event.key];
  if (target === undefined || choices.length === 0) return;
  event.preventDefault();
  // Negative positions count from the end. With three choices, down from the last is 3 % 3 = 0,
  // the first, and up from the first is -1, the last.
  choices.at(target % choices.length)?.focus();
}

/** The client's one menu: a panel at the pointer on wide screens, a bottom sheet on narrow ones. */
export class ContextMenu extends Component {
  scrollLock: ScrollLockLease | null = null;
  #parts: Structure | null = null;
  #dragToDismiss: { cleanup: () => void } | null | undefined = null;
  #childWatcher = new MutationObserver(() => this.#takeNewChildren());
  readonly #showing = new Connection();

  connectedCallback(): void {
    if (!this.isConnected) return;
    this.#parts ??= this.#build();
    // Watching ends on every disconnect, so it starts anew here, while the structure is built just
    // once.
    this.#childWatcher.observe(this, { childList: true });
  }

  disconnectedCallback(): void {
    this.#childWatcher.disconnect();
    this.#release();
  }

  /** Opens the menu for a pointer position in the viewport. */
  open(x: number, y: number): void {
    if (!this.#parts) throw new Error("context-menu has to be in the document before it opens");
    const { container, dialog, body } = this.#parts;
    hapticsImpactLight();
    // A second call while the menu is open keeps the lock it has; another one would be left
    // without a holder to release it.
    this.scrollLock ??= scrollLocks.acquire({ target: this });
    if (dialog.open) return;
    dialog.showModal();
    // Has to follow showModal, as a closed dialog isn't laid out and measures 0 by 0.
    if (!isMobileViewport()) this.#place(dialog, x, y);
    container.classList.add("open");
    // A turned phone has the other layout, where the menu would stand out of sight.
    this.#showing.listen(window.matchMedia(MOBILE_VIEWPORT), "change", () => void this.close());
    this.#dragToDismiss = enableDragToDismiss(dialog, {
      eventSource: container,
      onDismiss: () => void this.close(),
      allowOppositeStretch: true,
      // A touch that starts on a choice is meant as a press, not as a drag of the sheet.
      ignoreTouchTarget: (touched) => touched.closest("button, a") !== null,
      scrollContainer: body,
    });
  }

  close(): Promise<void> {
    return this.#parts ? closeWithAnimation(this.#parts.dialog) : Promise.resolve();
  }

  #build(): Structure {
    this.dataset.dialogWrapper = "";
    const container = document.createElement("div");
    container.className = "context-menu-container";
    const dialog = document.createElement("dialog");
    dialog.className = "bottom-sheet context-menu";
    dialog.ariaLabel = "Menu";
    const body = document.createElement("div");
    body.className = "context-menu-body sheet-scroll-region";
    // The children are taken out before the container is appended, so the container isn't among
    // them.
    body.append(getChildrenFragment(this));
    dialog.append(body);
    container.append(dialog);
    this.append(container);

    container.addEventListener(
      "click",
      ({ detail, target }) => {
        // A click made by key or by script has a detail of 0. Capturing closes the dialog before
        // the item's own listener runs, so focus is already back when that opens something.
        const isChoice = target instanceof Element && target.closest("button:not(:disabled), a[href]");
        // For the keyboard, what the choice opens has to lead back to the button behind the menu, not into the menu.
        if (isChoice && detail === 0) dialog.close();
      },
      { capture: true },
    );
    // Both a choice and the backdrop end up here. Stopping the click keeps it from the elements
    // that the menu sits in.
    container.addEventListener("click", (event) => {
      event.stopPropagation();
      void this.close();
    });
    dialog.addEventListener("keydown", (event) => moveFocus(event, body));
    dialog.addEventListener("cancel", (event) => {
      // Escape would otherwise close the dialog at once, without its animation.
      event.preventDefault();
      void this.close();
    });
    dialog.addEventListener("close", () => {
      this.#release();
      container.classList.remove("open");
    });
    return { container, dialog, body };
  }

  #place(dialog: HTMLDialogElement, x: number, y: number): void {
    const { width, height } = dialog.getBoundingClientRect();
    // The window's own width counts the scroll bar and the room that is kept for it.
    const pageWidth = document.documentElement.getBoundingClientRect().width;
    // The margin is applied last, so a menu wider than the page starts at 8 and runs over on the
    // right.
    const left = Math.max(MARGIN_PX, Math.min(x, pageWidth - width - MARGIN_PX));
    const top = Math.max(MARGIN_PX, Math.min(y, window.innerHeight - height - MARGIN_PX));
    dialog.style.left = `${left}px`;
    dialog.style.top = `${top}px`;
  }

  #takeNewChildren(): void {
    if (!this.#parts) return;
    const { container, body } = this.#parts;
    const added = [...this.childNodes].filter((node) => node !== container);
    // Moving the nodes sets off the observer again, which then finds just the container and stops.
    if (added.some(isVisibleContent)) body.replaceChildren(...added);
  }

  /**
   * May run twice, on close and again on removal; the fields are emptied so that nothing is
   * released a second time.
   */
  #release(): void {
    this.#showing.end();
    this.#dragToDismiss?.cleanup();
    this.#dragToDismiss = null;
    this.scrollLock?.release();
    this.scrollLock = null;
  }
}
ContextMenu.register();
