import { activateLang } from "../i18n/activateLang.ts";
import { getInterfaceLanguage } from "../i18n/catalogRuntime.ts";
import { languageName } from "../i18n/languageName.ts";
import { LISTED_LOCALES, LOCALES } from "../i18n/locales.ts";
import { t } from "../i18n/t.ts";
import { store } from "../storage/store.ts";

const REGIONLESS: Record<string, string> = { "zh-CN": "zh-Hans", "zh-TW": "zh-Hant", "pt-BR": "pt-BR" };

const toRegionless = (code: string) => REGIONLESS[code] ?? (code.replace(/-[^-]*$/, "") || code);

/** In a language that it doesn't speak the browser names all languages in its own. */
const isSpoken = (code: string) => Intl.DisplayNames.supportedLocalesOf(code).length > 0;

/** The interface languages, by their name in the current one. */
function listLanguages(current: string) {
  const collator = new Intl.Collator(current);
  return LISTED_LOCALES.map((code) => {
    const locale = LOCALES.find((each) => each.code === code);
    const regionless = toRegionless(code);
    return {
      code,
      regionless,
      native:
        (isSpoken(code) && languageName({ code: regionless, locale: code })) || locale?.nativeName || code,
      common: languageName({ code: regionless, locale: current }) || locale?.name || code,
    };
  }).sort((a, b) => collator.compare(a.common, b.common) || collator.compare(a.code, b.code));
}

/** The one in the address would count again after the next reload. */
function forgetAddressLang(): void {
  const address = new URL(location.href);
  if (!address.searchParams.has("lang")) return;
  address.searchParams.delete("lang");
  history.replaceState(history.state, "", address);
}

export function LangSelector() {
  const current = getInterfaceLanguage();

  function handleChange({ currentTarget }: { currentTarget: HTMLSelectElement }) {
    store.local.set("lang", currentTarget.value);
    forgetAddressLang();
    void activateLang(currentTarget.value);
  }

  return (
    <label class="lang-selector">
      <span aria-hidden="true">🌐</span>{" "}
      <select aria-label={t("Display language")} value={current} onChange={handleChange}>
        {listLanguages(current).map(({ code, regionless, native, common }) => (
          <option key={code} value={code} data-regionless-code={regionless} selected={code === current}>
            {native === common ? native : `${native} - ${common}`}
          </option>
        ))}
      </select>
    </label>
  );
}
