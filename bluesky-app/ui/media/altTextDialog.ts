import { html, render } from "lit-html";
import { closeIconTemplate } from "../../core/icons.ts";
import { closeWithAnimation, isBackdropClick, isBesideSheet } from "../../core/page/dialogHelpers.ts";

/** Shows what somebody wrote about a film or GIF for those who can't see it. */
export function openAltTextDialog(text: string): void {
  const dialog = document.createElement("dialog");
  dialog.className = "alt-text-dialog";
  dialog.setAttribute("aria-label", "Alternative text");
  const close = () => void closeWithAnimation(dialog);
  render(
    html`<button type="button" class="alt-text-dialog-close" aria-label="Close" @click=${close}>${closeIconTemplate()}</button>
      <p dir="auto">${text}</p>`,
    dialog,
  );
  dialog.addEventListener("click", (event) => {
    if (isBackdropClick(event) && isBesideSheet(event, dialog)) close();
  });
  dialog.addEventListener("cancel", (event) => {
    event.preventDefault();
    close();
  });
  dialog.addEventListener("close", () => dialog.remove());
  document.body.append(dialog);
  dialog.showModal();
}
