/*
 * Builds the markup that the modals share: a button, and the frame of title, message and button
 * area. Callers make the buttons first and hand them to the frame, which places whatever it is
 * given. The class names matter beyond styling, since the modal finds its title and its scrolling
 * part by them.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { classnames } from "../../core/utils.ts";

export type ModalButtonStyle = "primary" | "danger" | "danger-subtle" | "cancel";

interface ModalButton {
  label: string;
  style?: ModalButtonStyle;
  isPending?: boolean;
  disabled?: boolean;
  onClick: () => void;
}

export function modalButtonTemplate(button: ModalButton): TemplateResult {
  const { label, style = "primary", isPending = false, disabled = false, onClick } = button;
  return html`<button
    type="button"
    class=${classnames("rounded-button", `${style}-button`, { "is-pending": isPending })}
    aria-busy=${String(isPending)}
    ?disabled=${disabled}
    @click=${onClick}
  >
    <span>${label}</span>${isPending ? html`<span class="spinner"></span>` : nothing}
  </button>`;
}

interface ModalContent {
  title?: string;
  /** A text, or markup of the templating kit. */
  message: unknown;
  buttons: unknown;
  /** Buttons stand bottom up, the confirming one on top; a list of choices keeps its order. */
  isList?: boolean;
  isPending?: boolean;
}

export function modalContentTemplate(content: ModalContent): TemplateResult {
  const { title, message, buttons, isList = false, isPending = false } = content;
  // While an action is pending, `inert` takes clicks and focus from everything inside, links in
  // the message included. A missing or empty title leaves no heading, and the dialog is then named
  // by its message.
  return html`<div class="modal-dialog-content" ?inert=${isPending}>
    ${title ? html`<h2 class="modal-dialog-title">${title}</h2>` : nothing}
    <div class="modal-dialog-message">${message}</div>
    <div class=${classnames("modal-dialog-buttons", { "modal-dialog-choices": isList })}>${buttons}</div>
  </div>`;
}
