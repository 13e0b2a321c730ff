import { html, type TemplateResult } from "lit-html";
import { classnames } from "../../core/utils.ts";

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
