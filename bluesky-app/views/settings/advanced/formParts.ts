/*
 * Provides the parts shared by the advanced settings forms: a select, a text field for technical
 * values, a submit button and an error line. They hold no state of their own; values come in as
 * arguments or signals, and changes go out through callbacks or the signal.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { type Signal, untrack } from "../../../core/signals.ts";
import { classnames } from "../../../core/utils.ts";

interface Option {
  id: string;
  displayName: string;
}

export function selectTemplate(
  label: string,
  options: readonly Option[],
  selected: string,
  onSelect: (id: string) => void,
): TemplateResult {
  return html`<select
    class="text-field"
    aria-label=${label}
    @change=${(event: Event) => {
      if (event.target instanceof HTMLSelectElement) onSelect(event.target.value);
    }}
  >
    ${options.map(({ id, displayName }) => html`<option value=${id} ?selected=${id === selected}>${displayName}</option>`)}
  </select>`;
}

/** An address or a DID: nothing that a keyboard should mend. */
export function technicalFieldTemplate(field: {
  label: string;
  placeholder: string;
  name?: string;
  /**
   * Left out where the form is read on submit; the input is then found by its `name`.
   */
  $value?: Signal.State<string>;
}): TemplateResult {
  // The signal gives the starting text and is read untracked, so that typing does not redraw the
  // form through this field.
  const { label, placeholder, name, $value } = field;
  return html`<label class="field">
    <span class="field-label">${label}</span>
    <input
      class="text-field"
      name=${name ?? nothing}
      inputmode="url"
      placeholder=${placeholder}
      value=${$value ? untrack(() => $value.get()) : nothing}
      required
      autocapitalize="none"
      autocomplete="off"
      autocorrect="off"
      spellcheck="false"
      @input=${(event: InputEvent) => {
        if (event.target instanceof HTMLInputElement) $value?.set(event.target.value);
      }}
    />
  </label>`;
}

/**
 * While loading, the button is disabled even if enabled otherwise, which prevents a second submit.
 */
export function submitButtonTemplate(label: string, isLoading: boolean, isEnabled: boolean): TemplateResult {
  return html`<button
    class=${classnames("rounded-button primary-button", { "is-pending": isLoading })}
    ?disabled=${isLoading || !isEnabled}
  >${isLoading ? html`<span class="spinner"></span>` : nothing}${label}</button>`;
}

export const errorTemplate = (message: string | null) =>
  message ? html`<p class="settings-error" role="alert">${message}</p>` : nothing;
