import { setupI18n } from "@lingui/core";
import { ENGLISH_MESSAGES } from "../../locales/catalogs.ts";
import { noteLanguageReader, redrawLanguageReaders } from "./languageReaders.ts";

/** Holds the message catalogs and knows the active language. Screens write their texts with `t` and `RichText`. */
export const catalogRuntime = setupI18n();

catalogRuntime.load("en", ENGLISH_MESSAGES);
catalogRuntime.on("change", redrawLanguageReaders);

/** The code of the interface language. A component that asks for it while drawing is drawn again when it changes. */
export function getInterfaceLanguage(): string {
  noteLanguageReader();
  return catalogRuntime.locale || "en";
}
