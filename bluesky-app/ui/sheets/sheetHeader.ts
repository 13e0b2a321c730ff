import { html, nothing, type TemplateResult } from "lit-html";
import { arrowLeftIconTemplate, closeIconTemplate } from "../../core/icons.ts";

export interface SheetHeaderOptions {
  /** By which the sheet is named after its title. */
  titleId: string;
  title: string;
  onClose?: () => unknown;
  closeLabel?: string;
  /** For a sheet that leads back to the one below it. */
  onBack?: () => unknown;
  /** The sheet opens with the focus on its title instead of the first control. */
  isTitleFocused?: boolean;
}

/** A sheet's title and the way out. */
export function sheetHeaderTemplate(options: SheetHeaderOptions): TemplateResult {
  const { titleId, title, onClose, closeLabel = "Close", onBack, isTitleFocused = false } = options;
  return html`<header class="sheet-header">
    ${
      onBack
        ? html`<button type="button" class="icon-button" aria-label="Back" @click=${() => onBack()}>
            ${arrowLeftIconTemplate()}
          </button>`
        : nothing
    }
    <h2 id=${titleId} tabindex=${isTitleFocused ? "-1" : nothing} ?autofocus=${isTitleFocused}>${title}</h2>
    ${
      onClose
        ? html`<button type="button" class="icon-button" aria-label=${closeLabel} @click=${() => onClose()}>
            ${closeIconTemplate()}
          </button>`
        : nothing
    }
  </header>`;
}

/** The way out in the corner of a sheet that has no header. */
export function cornerCloseButtonTemplate(
  onClose: () => unknown,
  { isDisabled = false }: { isDisabled?: boolean } = {},
): TemplateResult {
  return html`<button
    type="button"
    class="icon-button sheet-close-button"
    aria-label="Close"
    ?disabled=${isDisabled}
    @click=${() => onClose()}
  >
    ${closeIconTemplate()}
  </button>`;
}
