import { html, type TemplateResult } from "lit-html";
import { Modal, type ModalRenderContext } from "../../ui/modals/modal.ts";
import { modalButtonTemplate, modalContentTemplate } from "../../ui/modals/modalContent.ts";

interface ExternalLinkOptions {
  /** An absolute web address. */
  href: string;
}

/** Shows where a link leads before the user leaves. Resolves to true when the user went there. */
export class ExternalLinkWarningModal extends Modal<ExternalLinkOptions, boolean> {
  override get className(): string {
    return "bottom-sheet text-modal external-link-warning-modal";
  }

  /** A press that begins on the address follows it; it moves no sheet. */
  override ignoreTouchTarget(touched: Element): boolean {
    return touched.closest("button, a") !== null;
  }

  override render({ dismiss, props }: ModalRenderContext<ExternalLinkOptions, boolean>): TemplateResult {
    const { protocol, host, pathname, search, hash, href } = new URL(props.href);
    if (protocol !== "https:" && protocol !== "http:") throw new TypeError(`Not a web address: ${href}`);
    const follow = (event: MouseEvent) => {
      event.stopPropagation();
      void dismiss(true);
    };
    const visit = () => {
      window.open(href, "_blank", "noopener,noreferrer");
      void dismiss(true);
    };
    const message = html`This link will take you to:
      <a class="external-link-address" href=${href} target="_blank" rel="noopener noreferrer" data-external="true" dir="ltr" @click=${follow}
        ><strong>${host}</strong><span>${pathname}${search}${hash}</span></a
      >`;
    const buttons = [
      modalButtonTemplate({ label: "Cancel", style: "cancel", onClick: () => void dismiss(false) }),
      modalButtonTemplate({ label: "Visit site", onClick: visit }),
    ];
    return modalContentTemplate({ title: "Leave this app?", message, buttons });
  }
}
