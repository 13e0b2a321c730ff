/*
 * Lets the writer choose the post's language from two groups, the likely ones above the rest. A
 * choice goes into the form and the session, and comes back from the parent as the new `language`.
 */
import { memo } from "preact/compat";
import { useMemo } from "preact/hooks";
import { t } from "../../core/i18n/t.ts";
import { states } from "../../core/state/states.ts";
import { store } from "../../core/storage/store.ts";
import type { ComposeForm } from "./ComposeForm.ts";
import { DEFAULT_LANGUAGE, findLanguage, getNativeName, listLanguages } from "./languages.ts";
import { ToolbarSelect } from "./ToolbarSelect.tsx";

export interface LanguageSelectProps {
  form: ComposeForm;
  language: string;
  /** What the composer began with */
  initial: string;
  /** What the text seems to be written in */
  detected: readonly string[];
  disabled: boolean;
}

/** Its two hundred options are drawn again only when they change, not with every letter. */
export const LanguageSelect = memo(function LanguageSelect(props: LanguageSelectProps) {
  const { form, language, initial, detected, disabled } = props;
  // Both memo and this list compare `detected` by identity, so the parent has to pass the same
  // array while nothing in it has changed; a new one with each letter would draw all options
  // again.
  const { near, others } = useMemo(() => {
    const { contentTranslationHideLanguages: hidden } = states.settings;
    return listLanguages(language, [initial, DEFAULT_LANGUAGE, ...hidden, ...detected]);
  }, [language, initial, detected]);
  // An empty `detected` says nothing and raises no doubt. With "de" detected and "en" chosen the
  // button is highlighted, even if "en" is what the composer began with.
  const isUnlikely = detected.length > 0 && !detected.some((code) => findLanguage(code) === language);

  function handleChange(value: string) {
    const chosen = value || DEFAULT_LANGUAGE;
    // Kept for the session besides the form, so the choice can outlast this composer.
    store.session.set("currentLanguage", chosen);
    form.change({ language: chosen });
  }

  return (
    <ToolbarSelect
      name="language"
      label={t("Language")}
      value={language}
      disabled={disabled}
      highlighted={language !== initial || isUnlikely}
      onChange={handleChange}
      face={<span lang={language}>{getNativeName(language)}</span>}
    >
      {near.map(({ code, label }) => (
        <option key={code} value={code}>
          {label}
        </option>
      ))}
      <hr />
      {others.map(({ code, label }) => (
        <option key={code} value={code}>
          {label}
        </option>
      ))}
    </ToolbarSelect>
  );
});
