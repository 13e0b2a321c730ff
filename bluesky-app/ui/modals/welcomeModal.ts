/*
 * Shows a welcome card with a link to the source, a button that merely closes it and a link to the
 * login page. Both ways out dismiss without a result, and the login link also navigates, as its
 * default action isn't prevented.
 */
import { html, type TemplateResult } from "lit-html";
import { SOURCE_REPOSITORY_URL } from "../../core/config.ts";
import { linkToLogin } from "../../core/navigation.ts";
import { Modal, type ModalRenderContext } from "./modal.ts";
import { modalButtonTemplate, modalContentTemplate } from "./modalContent.ts";

/** Greets a signed-out visitor. It is the same card at every width and can't be swiped away. */
export class WelcomeModal extends Modal {
  override get className(): string {
    return "bottom-sheet text-modal welcome-modal";
  }

  /**
   * Turns off only the swipe: `open` then sets up no drag handling, while Escape and backdrop
   * still close the card.
   */
  override get dragToDismiss(): boolean {
    return false;
  }

  override render({ dismiss }: ModalRenderContext<object, void>): TemplateResult {
    const readMe = html`<a href=${`${SOURCE_REPOSITORY_URL}#readme`} target="_blank" rel="noopener noreferrer"
      >GitHub repository</a
    >`;
    // `autofocus` matters on the login link: without it `showModal` would focus the first
    // focusable element, which is the link inside the message.
    return modalContentTemplate({
      title: "Welcome to Bluesky",
      message: html`This is Bluesky, built right into your browser — signed in as your name. You can find more
      information about the project, including the full source code, at our ${readMe}.`,
      buttons: [
        modalButtonTemplate({ label: "Explore", style: "cancel", onClick: () => void dismiss() }),
        html`<a
          class="rounded-button primary-button"
          href=${linkToLogin()}
          autofocus
          @click=${() => void dismiss()}
          >Sign in</a
        >`,
      ],
    });
  }
}
