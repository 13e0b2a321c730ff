import { render } from "lit-html";
import { closeWithAnimation, isBackdropClick, isBesideSheet } from "../../core/page/dialogHelpers.ts";
import { enableDragToDismiss } from "../../core/page/dragHelpers.ts";
import { scrollLocks } from "../../core/page/scrollLocks.ts";
import { effect } from "../../core/signals.ts";

export interface ModalRenderContext<Options, Result> {
  dismiss: (value?: Result) => Promise<void>;
  /** Draws the content again, after the subclass has changed its own state. */
  update: () => void;
  props: Options;
}

/** Options may be left out when none of them is required. */
type OptionsArgument<Options> = Partial<Options> extends Options ? [options?: Options] : [options: Options];

let titleCount = 0;

/** Screen readers announce a dialog by its title or, without one, by its message. */
function nameAfterContent(dialog: HTMLDialogElement): void {
  const title = dialog.querySelector(".modal-dialog-title, .modal-dialog-message");
  if (!title || dialog.hasAttribute("aria-label")) return;
  if (!title.id) {
    titleCount += 1;
    title.id = `modal-title-${titleCount}`;
  }
  dialog.setAttribute("aria-labelledby", title.id);
}

/** A short-lived sheet that asks, tells or lists something and goes away with a result. */
export class Modal<Options extends object = object, Result = void> {
  readonly options: Options;
  dialog: HTMLDialogElement | null = null;
  /** Closes the modal, without a result, once what it asks about has been settled otherwise. */
  settledElsewhere: AbortSignal | undefined;
  /** Does nothing before `open`. */
  dismiss: (value?: Result) => Promise<void> = async () => {};

  constructor(...[options]: OptionsArgument<Options>) {
    // Nothing is missing from an empty object here: the argument's type allows leaving it out only then.
    this.options = options ?? ({} as Options);
  }

  /** Resolves, once the modal has gone, to the value that it was dismissed with. */
  static open<Arguments extends unknown[], Result>(
    this: new (
      ...args: Arguments
    ) => { open(): Promise<Result | undefined> },
    ...args: Arguments
  ): Promise<Result | undefined> {
    return new this(...args).open();
  }

  get className(): string {
    return "bottom-sheet text-modal";
  }

  get attributes(): Record<string, string> {
    return {};
  }

  get dragToDismiss(): boolean {
    return true;
  }

  /** What scrolls inside the sheet. Without it a finger could not scroll a message longer than the screen. */
  get scrollContainerSelector(): string | null {
    return ".modal-dialog-message";
  }

  /** True while the modal is on its way out, and afterwards. */
  get closing(): boolean {
    return !!this.dialog && (!this.dialog.open || this.dialog.dataset.closing !== undefined);
  }

  /** Whether backdrop, Escape and swipe may close the modal now. */
  canDismiss(): boolean {
    return true;
  }

  /** Whether a touch that begins here never moves the sheet. */
  ignoreTouchTarget(touched: Element): boolean {
    return touched.closest("button") !== null;
  }

  /** Drawn again whenever a cell that it reads changes. */
  render(_context: ModalRenderContext<Options, Result>): unknown {
    throw new Error(`${this.constructor.name} must implement render()`);
  }

  async open(): Promise<Result | undefined> {
    if (this.settledElsewhere?.aborted) return undefined;
    const dialog = document.createElement("dialog");
    dialog.className = this.className;
    for (const [name, value] of Object.entries(this.attributes)) dialog.setAttribute(name, value);
    this.dialog = dialog;

    let isDismissed = false;
    let result: Result | undefined;
    this.dismiss = async (value) => {
      if (isDismissed) return;
      isDismissed = true;
      result = value;
      await closeWithAnimation(dialog);
    };
    const dismissIfAllowed = () => {
      if (this.canDismiss()) void this.dismiss();
    };
    const update = () => {
      render(this.render({ dismiss: this.dismiss, update, props: this.options }), dialog);
      nameAfterContent(dialog);
    };
    const stopDrawing = effect(update);

    dialog.addEventListener("click", (event) => {
      if (isBackdropClick(event) && isBesideSheet(event, dialog)) dismissIfAllowed();
    });
    dialog.addEventListener("cancel", (event) => {
      if (event.target !== dialog) return;
      event.preventDefault();
      dismissIfAllowed();
    });
    this.settledElsewhere?.addEventListener("abort", () => void this.dismiss(), { once: true });
    document.body.append(dialog);
    const scrollLock = scrollLocks.acquire({ target: dialog });
    dialog.showModal();

    const { scrollContainerSelector } = this;
    const drag =
      this.dragToDismiss &&
      enableDragToDismiss(dialog, {
        onDismiss: () => void this.dismiss(),
        confirmDismiss: () => this.canDismiss(),
        ignoreTouchTarget: (touched) => this.ignoreTouchTarget(touched),
        scrollContainer: scrollContainerSelector ? dialog.querySelector(scrollContainerSelector) : null,
        disableWhenKeyboardOpen: true,
      });

    // The platform may close a dialog although "cancel" was prevented, so only "close" ends the modal.
    await new Promise<void>((resolve) => {
      dialog.addEventListener("close", () => resolve(), { once: true });
    });
    stopDrawing();
    if (drag) drag.cleanup();
    scrollLock.release();
    dialog.remove();
    return result;
  }
}
