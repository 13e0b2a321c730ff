import { html, type TemplateResult } from "lit-html";
import { alertIconTemplate } from "../../core/icons.ts";

/** What the user should know before going on. */
export function warningNoteTemplate(heading: string, text: string): TemplateResult {
  return html`<div class="warning-note" role="note">
    ${alertIconTemplate()}
    <div><strong>${heading}</strong>${text}</div>
  </div>`;
}
