import { html, nothing, type TemplateResult } from "lit-html";

/** Stands where content could not be loaded. Everything begins anew with the page. */
export function loadErrorTemplate(
  message: unknown,
  { heading, actions }: { heading?: string; actions?: unknown } = {},
): TemplateResult {
  return html`<div class="empty-state" role="alert">
    ${heading ? html`<h2>${heading}</h2>` : nothing}
    <p>${message}</p>
    ${actions}
    <button type="button" class="rounded-button" @click=${() => window.location.reload()}>Try again</button>
  </div>`;
}
