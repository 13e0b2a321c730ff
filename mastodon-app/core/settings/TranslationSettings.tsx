import { useSnapshot } from "valtio";
import { settings as site } from "../../settings.ts";
import { languageName } from "../i18n/languageName.ts";
import { RichText } from "../i18n/RichText.tsx";
import { t } from "../i18n/t.ts";
import { TRANSLATION_LANGUAGES } from "../i18n/translationLanguages.ts";
import { getTranslationTargetLanguage } from "../state/getTranslationTargetLanguage.ts";
import { states } from "../state/states.ts";
import { ServiceName } from "./Credits.tsx";

const TRANSLATION_API_NAME = "Parlon API";

const TRANSLATION_TARGET_LANGUAGES = Object.entries(TRANSLATION_LANGUAGES.tl).map(([code, name]) => ({
  code,
  name,
}));

function nameLanguage({ code, name }: { code: string; name: string }) {
  const common = languageName({ code, fallback: name });
  const native = languageName({ code, locale: code });
  return { common, native: native && native !== common ? native : "" };
}

/** Into which language posts are translated, and which ones are left as they are. */
export function TranslationSettings() {
  const { settings } = useSnapshot(states);
  const { contentTranslation: isOn, contentTranslationHideLanguages: hidden } = settings;
  const systemTargetLanguageText = languageName(getTranslationTargetLanguage());
  const count = hidden.length;

  function hide(code: string, isHidden: boolean) {
    const others = states.settings.contentTranslationHideLanguages.filter((each) => each !== code);
    states.settings.contentTranslationHideLanguages = isHidden ? [...others, code] : others;
  }

  return (
    <div class={isOn ? "sub-section" : "sub-section insignificant"}>
      <p>
        <label class="setting">
          <span>{t("Translate to")}</span>
          <select
            value={settings.contentTranslationTargetLanguage ?? ""}
            disabled={!isOn}
            onChange={({ currentTarget }) => {
              states.settings.contentTranslationTargetLanguage = currentTarget.value || null;
            }}
          >
            <option value="">
              {t("System language ({systemTargetLanguageText})", { systemTargetLanguageText })}
            </option>
            <option disabled>──────────</option>
            {TRANSLATION_TARGET_LANGUAGES.map((target) => {
              const { common, native } = nameLanguage(target);
              return (
                <option key={target.code} value={target.code}>
                  {native ? `${native} - ${common}` : common}
                </option>
              );
            })}
          </select>
        </label>
      </p>
      <hr />
      <details>
        <summary>
          {t('{count, plural, =0 {Hide "Translate" button for:} other {Hide "Translate" button for (#):}}', {
            count,
          })}
        </summary>
        <div class="setting-choices">
          {TRANSLATION_TARGET_LANGUAGES.map((target) => {
            const { common, native } = nameLanguage(target);
            return (
              <label key={target.code}>
                <input
                  type="checkbox"
                  checked={hidden.includes(target.code)}
                  onChange={({ currentTarget }) => hide(target.code, currentTarget.checked)}
                />{" "}
                {native ? (
                  <span>
                    <bdi>{native}</bdi>{" "}
                    <span class="insignificant">
                      - <bdi>{common}</bdi>
                    </span>
                  </span>
                ) : (
                  <bdi>{common}</bdi>
                )}
              </label>
            );
          })}
        </div>
      </details>
      <p class="setting-note">
        <small>
          <RichText
            text="Note: This feature uses external translation services, powered by <0>{TRANSLATION_API_NAME}</0>."
            values={{ TRANSLATION_API_NAME }}
            components={[<ServiceName key="0" to={site.MIRELO_PARLON_PROJECT_URL} />]}
          />
        </small>
      </p>
    </div>
  );
}
