import { TRANSLATOR_URL } from "../../core/config.ts";
import { getBrowserLanguages, isAndroid, isFirefox } from "../../core/utils.ts";

const WRITES_TRADITIONAL_CHINESE = /^zh-(hant|tw|hk|mo)\b/i;

/** The user's language by the code that the web's translator has for it. */
function getTargetLanguage(): string {
  const [tag = "en"] = getBrowserLanguages();
  if (WRITES_TRADITIONAL_CHINESE.test(tag)) return "zh-TW";
  const [code = ""] = tag.toLowerCase().split("-");
  return code === "nb" || code === "nn" ? "no" : code;
}

/** Hands a text to the device's translator where there is one, else to a translator on the web. */
export function openTranslator(text: string, targetLanguage = getTargetLanguage()): void {
  // Half a surrogate pair can't be encoded.
  const encoded = encodeURIComponent(text.toWellFormed());
  const webAddress = `${TRANSLATOR_URL}?sl=auto&tl=${targetLanguage}&text=${encoded}`;
  if (!isAndroid() || isFirefox()) {
    window.open(webAddress, "_blank", "noopener");
    return;
  }
  window.location.href = [
    "intent:#Intent;action=android.intent.action.PROCESS_TEXT;type=text/plain",
    `S.android.intent.extra.PROCESS_TEXT=${encoded}`,
    "B.android.intent.extra.PROCESS_TEXT_READONLY=true",
    `S.browser_fallback_url=${encodeURIComponent(webAddress)}`,
    "end",
  ].join(";");
}
