import { html, type TemplateResult } from "lit-html";
import { alertIconTemplate } from "../../templates/icons.ts";
import { classnames } from "../../utils.ts";

/** What a setting is on the left, what to do about it on the right. */
export function settingsRowTemplate(
  name: string,
  description: unknown,
  control: unknown,
  { isDisabled = false }: { isDisabled?: boolean } = {},
): TemplateResult {
  return html`<div class=${classnames("settings-row", { disabled: isDisabled })}>
    <div class="settings-row-text">
      <div class="settings-row-name">${name}</div>
      <div class="settings-row-description">${description}</div>
    </div>
    <div class="settings-row-control">${control}</div>
  </div>`;
}

export function settingsWarningTemplate(heading: string, text: string): TemplateResult {
  return html`<div class="settings-warning">
    ${alertIconTemplate()}
    <div><strong>${heading}</strong>${text}</div>
  </div>`;
}
