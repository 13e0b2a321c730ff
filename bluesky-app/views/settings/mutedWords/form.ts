/*
 * Draws the form that adds a muted word, with radio pills for duration and target and a checkbox
 * for followed users. What is typed stays in the DOM: the signals hold only whether there is any
 * text, whether a save runs and which error to show, and handleSubmit reads the fields by their
 * names. Those names and the pills' values must therefore match what MutedWordChanges looks up.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { plusIconTemplate } from "../../../core/icons.ts";
import { classnames } from "../../../core/utils.ts";
import { DURATIONS, type MutedWordChanges } from "./changes.ts";

/**
 * handleSubmit mutes in tags alone for "tag" and takes any other value as both, so the wider
 * choice comes first and is the default.
 */
const TARGETS = [
  { value: "content", label: "Text & tags" },
  { value: "tag", label: "Tags only" },
] as const;

/** The first choice holds until the user takes another one. */
function pillsTemplate(
  caption: string,
  name: string,
  choices: readonly { value: string; label: string }[],
): TemplateResult {
  // ?checked sets the attribute, which is only the default state: a redraw doesn't undo the user's
  // choice, and form.reset() goes back to the first pill.
  return html`<fieldset class="field">
    <legend class="field-label">${caption}</legend>
    <div class="pill-choice">
      ${choices.map(
        ({ value, label }, index) =>
          html`<label><input type="radio" name=${name} value=${value} ?checked=${index === 0} />${label}</label>`,
      )}
    </div>
  </fieldset>`;
}

export function mutedWordFormTemplate(changes: MutedWordChanges): TemplateResult {
  const error = changes.$error.get();
  const isSaving = changes.$isSaving.get();
  // The input turns readonly while saving, which keeps its text and focus. A lone "#" is enough to
  // enable the button; handleSubmit then finds nothing left of it and sets an error, which the
  // next keystroke clears.
  return html`<form class="settings-form" @submit=${(event: SubmitEvent) => changes.handleSubmit(event)}>
    <div>
      <h2>Add muted words and tags</h2>
      <p>Posts can be muted based on their text, their tags, or both.</p>
    </div>
    <input
      class="text-field"
      name="word"
      dir="auto"
      aria-label="Word or tag"
      aria-invalid=${error ? "true" : nothing}
      placeholder="Enter a word or tag"
      autocapitalize="none"
      autocomplete="off"
      autocorrect="off"
      ?readonly=${isSaving}
      @input=${(event: InputEvent) => {
        changes.$error.set("");
        if (event.target instanceof HTMLInputElement) changes.$hasValue.set(event.target.value.trim() !== "");
      }}
    />
    ${pillsTemplate("Duration:", "duration", DURATIONS)} ${pillsTemplate("Mute in:", "target", TARGETS)}
    <fieldset class="field">
      <legend class="field-label">Options:</legend>
      <label class="check-row"><input type="checkbox" name="excludeFollowing" /> Exclude users you follow</label>
    </fieldset>
    <button
      class=${classnames("rounded-button primary-button", { "is-pending": isSaving })}
      ?disabled=${isSaving || !changes.$hasValue.get()}
    >
      ${isSaving ? html`<span class="spinner"></span>` : plusIconTemplate()} Add
    </button>
    ${error ? html`<p class="settings-error" role="alert">${error}</p>` : nothing}
  </form>`;
}
