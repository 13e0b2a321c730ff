import { html, type TemplateResult } from "lit-html";
import type { JoinLinkPreview } from "../../core/wire.ts";
import { HeldAction } from "../../ui/modals/heldAction.ts";
import { Modal, type ModalRenderContext } from "../../ui/modals/modal.ts";
import { modalButtonTemplate, modalContentTemplate } from "../../ui/modals/modalContent.ts";

type GroupPreview = Extract<JoinLinkPreview, { requireApproval: boolean }>;

interface JoinChatProps {
  preview: Pick<GroupPreview, "requireApproval"> & Partial<Pick<GroupPreview, "name">>;
  /** Tells the user of its own failure; the sheet stays open for another try. */
  onSubmit: () => Promise<unknown>;
}

/** Asks before the user joins a group, or asks its owner to be let in; true once that is done. */
export class JoinChatModal extends Modal<JoinChatProps, boolean> {
  readonly #action = new HeldAction();

  /** Also true when the group was joined after the sheet had been closed. */
  override async open(): Promise<boolean | undefined> {
    return (await super.open()) ?? (await this.#action.awaitEnd());
  }

  override get className(): string {
    return "bottom-sheet text-modal join-chat-modal compact";
  }

  override canDismiss(): boolean {
    return this.#action.letsGo;
  }

  override render(context: ModalRenderContext<JoinChatProps, boolean>): TemplateResult {
    const { requireApproval, name = "" } = context.props.preview;
    const isPending = this.#action.isRunning;
    const group = html`<strong dir="auto">${name}</strong>`;
    const label = requireApproval ? "Send request" : "Join";
    return modalContentTemplate({
      title: requireApproval ? "Request to join" : "Join group chat",
      message: requireApproval
        ? html`Send a request to join ${group}. The group owner will review your request before you can see messages.`
        : html`You're about to join ${group}.`,
      buttons: [
        modalButtonTemplate({
          label: "Cancel",
          style: "cancel",
          disabled: isPending,
          onClick: () => void context.dismiss(false),
        }),
        html`<button
          type="button"
          class="rounded-button primary-button"
          aria-label=${label}
          aria-busy=${String(isPending)}
          ?disabled=${isPending}
          @click=${() => void this.#action.answer(context, true, context.props.onSubmit)}
        >
          ${isPending ? html`<span class="spinner"></span>` : label}
        </button>`,
      ],
      isPending,
    });
  }
}
