/*
 * Shows a short invitation with a link to the login page. The link is a real anchor: its click
 * handler closes the modal but doesn't prevent the default, so the navigation goes on by itself.
 */
import { html, type TemplateResult } from "lit-html";
import { linkToLogin } from "../../core/navigation.ts";
import { Modal, type ModalRenderContext } from "./modal.ts";
import { modalContentTemplate } from "./modalContent.ts";

/** Invites a signed-out visitor who used something that needs an account. */
export class SignInModal extends Modal {
  override get className(): string {
    return "bottom-sheet text-modal sign-in-modal compact";
  }

  override render({ dismiss }: ModalRenderContext<object, void>): TemplateResult {
    return modalContentTemplate({
      title: "Sign in",
      message: "Sign in to join the conversation!",
      buttons: html`<a class="rounded-button primary-button" href=${linkToLogin()} @click=${() => void dismiss()}
        >Sign in</a
      >`,
    });
  }
}
