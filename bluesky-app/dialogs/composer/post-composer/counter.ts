import { html, nothing, type TemplateResult } from "lit-html";
import { classnames } from "../../../core/utils.ts";

/** How much of a text's room is left, in numbers and as a bar. */
export function counterTemplate(count: number, limit: number): TemplateResult {
  const share = Math.min(100, Math.round((100 * count) / limit));
  return html`<span class=${classnames("composer-counter", { overflow: count > limit })}>
    <span class="composer-counter-number">${limit - count}</span>
    <span class="composer-counter-bar"><span style=${`width: ${share}%`}></span></span>
    <span class="visually-hidden" role="status">${count > limit ? "Text is too long" : nothing}</span>
  </span>`;
}
