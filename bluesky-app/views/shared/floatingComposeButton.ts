/*
 * Draws the button labelled "New post"; what a press does is left wholly to the caller's
 * `onClick`.
 */
import { html, type TemplateResult } from "lit-html";
import { editIconTemplate } from "../../core/icons.ts";

export function floatingComposeButtonTemplate({ onClick }: { onClick: () => unknown }): TemplateResult {
  return html`<button type="button" class="floating-compose-button" aria-label="New post" @click=${() => onClick()}>
    ${editIconTemplate()}
  </button>`;
}
