/*
 * Lets the user choose the interface language and shows the choice at once, while its texts may
 * still be loading. The row displays `wanted` during a change and the language in force otherwise,
 * so a failed change falls back by itself.
 */
import { useState, useSyncExternalStore } from "react";
import { getLanguage, listenLanguage } from "../../i18n/catalogues.ts";
import { canShowAtOnce, changeLanguage } from "../../i18n/interfaceLanguage.ts";
import {
  isUiLanguage,
  LANGUAGE_NAMES,
  SUPPORTED_LANGUAGES,
  type UiLanguage,
} from "../../i18n/uiLanguages.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { showFailure } from "../../providers/showFailure.ts";
import { fetchCode } from "../../services/util/fetchCode.ts";
import { SelectRow } from "./SelectRow.tsx";

const OPTIONS = SUPPORTED_LANGUAGES.map((code) => [code, LANGUAGE_NAMES[code]] as const);

/** The language of the interface, into which notes are translated, too. */
export function LanguageRow() {
  const t = useMessages();
  // Follows the language store, so a change made elsewhere shows here, too.
  const language = useSyncExternalStore(listenLanguage, getLanguage);
  /** Its texts are on their way. */
  const [wanted, setWanted] = useState<UiLanguage>();

  async function handleChange(code: UiLanguage) {
    setWanted(code);
    try {
      const change = () => changeLanguage(code);
      // A language that can show at once is changed directly; otherwise the change runs through
      // fetchCode.
      await (canShowAtOnce(code) ? change() : fetchCode(change));
    } catch (error) {
      showFailure(LANGUAGE_NAMES[code], error);
    }
    // Clears only its own choice: if a second language is picked while the first loads, the end of
    // the first leaves the second on display.
    setWanted((latest) => (latest === code ? undefined : latest));
  }
  return (
    <SelectRow
      id="languages"
      title={t("Languages")}
      value={wanted ?? (isUiLanguage(language) ? language : "en")}
      options={OPTIONS}
      onChange={handleChange}
    />
  );
}
