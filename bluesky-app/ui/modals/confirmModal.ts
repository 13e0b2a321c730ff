import type { TemplateResult } from "lit-html";
import { HeldAction } from "./heldAction.ts";
import { Modal, type ModalRenderContext } from "./modal.ts";
import { type ModalButtonStyle, modalButtonTemplate, modalContentTemplate } from "./modalContent.ts";

export interface ConfirmOptions {
  title?: string;
  confirmButtonStyle?: ModalButtonStyle;
  confirmButtonText?: string;
  /** How long the confirm button takes no press, so that one meant for what was there before can't confirm. */
  confirmDelayMs?: number;
  /** Takes the place of the confirm text while `onConfirm` runs. */
  pendingText?: string;
  /** The modal stays open until this has completed; a failure lets the user confirm again. */
  onConfirm?: () => unknown;
  /** Takes the question back: nobody has to confirm any more. */
  signal?: AbortSignal;
}

interface ConfirmProps extends ConfirmOptions {
  message: string | TemplateResult;
}

class ConfirmModal extends Modal<ConfirmProps, boolean> {
  readonly action = new HeldAction();
  #isTooEarly = false;
  #update: () => void = () => {};

  override async open(): Promise<boolean | undefined> {
    const { confirmDelayMs = 0 } = this.options;
    if (confirmDelayMs <= 0) return super.open();
    this.#isTooEarly = true;
    const timer = setTimeout(() => {
      this.#isTooEarly = false;
      this.#update();
    }, confirmDelayMs);
    try {
      return await super.open();
    } finally {
      clearTimeout(timer);
    }
  }

  override get className(): string {
    return "bottom-sheet text-modal confirm-modal compact";
  }

  override canDismiss(): boolean {
    return this.action.letsGo;
  }

  override render(context: ModalRenderContext<ConfirmProps, boolean>): TemplateResult {
    const { title, message, confirmButtonStyle, confirmButtonText = "Confirm", pendingText } = context.props;
    const isPending = this.action.isRunning;
    this.#update = context.update;
    const buttons = [
      modalButtonTemplate({
        label: "Cancel",
        style: "cancel",
        disabled: isPending,
        onClick: () => void context.dismiss(false),
      }),
      modalButtonTemplate({
        label: isPending ? (pendingText ?? confirmButtonText) : confirmButtonText,
        style: confirmButtonStyle,
        isPending,
        disabled: isPending || this.#isTooEarly,
        onClick: () => void this.action.answer(context, true, context.props.onConfirm),
      }),
    ];
    return modalContentTemplate({ title, message, buttons, isPending });
  }
}

/** Resolves to true when the user confirmed, and to false however else the question went away. */
export async function confirmModal(
  message: string | TemplateResult,
  options: ConfirmOptions = {},
): Promise<boolean> {
  const modal = new ConfirmModal({ ...options, message });
  modal.settledElsewhere = options.signal;
  return (await modal.open()) ?? modal.action.awaitEnd();
}
