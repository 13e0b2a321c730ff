import { languageName } from "../../i18n/languageName.ts";
import { t } from "../../i18n/t.ts";
import { TRANSLATION_LANGUAGES } from "../../i18n/translationLanguages.ts";

export interface SourceLanguageSelectProps {
  value: string;
  /** What was found in the text */
  detected?: string;
  disabled?: boolean;
  onChange: (code: string) => void;
}

function getOptionText(code: string, name: string): string {
  const shown = languageName({ code, fallback: name });
  const own = languageName({ code, locale: code });
  return own && own !== shown ? `${own} - ${shown}` : shown;
}

export function SourceLanguageSelect({ value, detected, disabled, onChange }: SourceLanguageSelectProps) {
  const found = (detected && languageName(detected)) || "…";
  return (
    <select
      class="translated-source-select"
      value={value}
      disabled={disabled}
      aria-label={t("Translate")}
      onChange={({ currentTarget }) => onChange(currentTarget.value)}
    >
      {Object.entries(TRANSLATION_LANGUAGES.sl).map(([code, name]) => (
        <option key={code} value={code}>
          {code === "auto" ? t("Auto ({0})", [found]) : getOptionText(code, name)}
        </option>
      ))}
    </select>
  );
}
