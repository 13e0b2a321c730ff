import { TRANSLATOR_URL } from "../../core/config.ts";
import { getBrowserLanguageCodes, isAndroid, isFirefox } from "../../core/utils.ts";

/** Hands a text to the device's translator where there is one, else to a translator on the web. */
export function openTranslator(text: string, targetLanguage = getBrowserLanguageCodes()[0] ?? "en"): void {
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
