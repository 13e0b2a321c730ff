/*
 * Draws the row for the content warning and writes what is typed straight into the form, which
 * then counts the post's characters anew. Switching the row on and off goes through the form's
 * `sensitive`.
 */
import { t } from "../../core/i18n/t.ts";
import { SuggestionExpander } from "../text/SuggestionExpander.tsx";
import type { SheetTrigger } from "../text/triggers.ts";
import { type ComposeForm, useForm } from "./ComposeForm.ts";

export interface WarningFieldProps {
  form: ComposeForm;
  /** Where writing goes on from here */
  focusText: () => void;
  onTrigger: (trigger: SheetTrigger) => void;
}

/** What readers see in place of the post until they want it. Its text stays while it is switched off. */
export function WarningField({ form, focusText, onTrigger }: WarningFieldProps) {
  const { sensitive, spoilerText, language } = useForm(form);
  // The row is hidden rather than left out, so the input stays in the page while the warning is
  // off.
  return (
    <div class="spoiler-row" hidden={!sensitive}>
      <SuggestionExpander keys=":" class="spoiler-field" onTrigger={onTrigger}>
        <input
          type="text"
          name="spoilerText"
          placeholder={t("Content warning")}
          aria-label={t("Content warning")}
          autoComplete="off"
          dir="auto"
          lang={language}
          spellcheck
          data-takes-emoji
          value={spoilerText}
          onInput={({ currentTarget }) => form.change({ spoilerText: currentTarget.value })}
        />
      </SuggestionExpander>
      <button
        type="button"
        class="btn small plain"
        onClick={() => {
          // Clears the flag and leaves spoilerText alone. The focus has to move on because this
          // button disappears with its row.
          form.change({ sensitive: false });
          focusText();
        }}
      >
        {t("Cancel")}
      </button>
    </div>
  );
}
