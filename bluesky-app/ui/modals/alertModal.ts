/*
 * Shows a message with a single button and returns at once. The message joins the options as one
 * props object, from which the content is drawn; the button dismisses the modal without a value.
 */
import type { TemplateResult } from "lit-html";
import { Modal, type ModalRenderContext } from "./modal.ts";
import { modalButtonTemplate, modalContentTemplate } from "./modalContent.ts";

export interface AlertOptions {
  title?: string;
  confirmButtonText?: string;
}

interface AlertProps extends AlertOptions {
  message: string | TemplateResult;
}

class AlertModal extends Modal<AlertProps> {
  override get className(): string {
    return "bottom-sheet text-modal alert-modal";
  }

  override render({ dismiss, props }: ModalRenderContext<AlertProps, void>): TemplateResult {
    // Only a missing text becomes "OK"; an empty string would leave the button blank.
    const { title, message, confirmButtonText = "OK" } = props;
    const buttons = modalButtonTemplate({ label: confirmButtonText, onClick: () => void dismiss() });
    return modalContentTemplate({ title, message, buttons });
  }
}

/** Tells the user something; nobody waits for the answer. */
export function alertModal(message: string | TemplateResult, options: AlertOptions = {}): void {
  void AlertModal.open({ ...options, message });
}
