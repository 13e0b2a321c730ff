import {
  addCatalogue,
  addFormatter,
  getLanguage,
  hasCatalogue,
  listenLanguage,
  setLanguage,
} from "./catalogues.ts";
import { formatDate } from "./dateFormats.ts";
import { isRtlLanguage } from "./isRtlLanguage.ts";
import { catalogueLoaders, convertDetectedLanguage, isUiLanguage, type UiLanguage } from "./uiLanguages.ts";

const STORAGE_KEY = "language";
/** So long the client waits for the texts of the user's language. When they come later they show then. */
const TEXTS_TIME_LIMIT_MS = 10_000;

/** Some browsers refuse storage altogether. */
function readChoice(): string | null {
  try {
    return localStorage.getItem(STORAGE_KEY);
  } catch {
    return null;
  }
}

function storeChoice(language: UiLanguage): void {
  try {
    localStorage.setItem(STORAGE_KEY, language);
  } catch (error) {
    console.warn("The language can't be remembered:", error);
  }
}

/** What the user has chosen, else what the browser speaks. */
function detectLanguage(): UiLanguage {
  const chosen = readChoice();
  if (chosen && isUiLanguage(chosen)) return chosen;
  const tag = navigator.language;
  console.log("Detected language:", tag);
  return convertDetectedLanguage(tag);
}

/** Gaps in one kind of Chinese are filled from the other. */
const listNeeded = (language: UiLanguage): UiLanguage[] =>
  language === "zh-TW" ? ["zh-TW", "zh"] : [language];

/** Its texts are here, whatever becomes of the network. */
export const canShowAtOnce = (language: UiLanguage): boolean => listNeeded(language).every(hasCatalogue);

/** Of two languages chosen one after the other the second one shows, whichever comes first. */
let wantedLanguage: UiLanguage | undefined;

/** False when another one was chosen meanwhile. */
async function showLanguage(language: UiLanguage): Promise<boolean> {
  wantedLanguage = language;
  const loaded = await Promise.all(
    listNeeded(language).map(async (code) => {
      const catalogue = await catalogueLoaders[code]?.();
      if (catalogue) addCatalogue(code, catalogue);
      return catalogue !== undefined;
    }),
  );
  if (wantedLanguage !== language) return false;
  setLanguage(loaded[0] ? language : "en");
  return true;
}

export function applyDocumentLanguage(language: string): void {
  const { documentElement } = document;
  documentElement.dir = isRtlLanguage(language) ? "rtl" : "ltr";
  if (language) documentElement.lang = language;
}

/** Shows the interface in another language, also at the next start. Fails when its texts can't be fetched. */
export async function changeLanguage(language: UiLanguage): Promise<void> {
  if (await showLanguage(language)) storeChoice(language);
}

async function initialize(): Promise<void> {
  addFormatter("date", (value, language) => formatDate("date", value, language));
  addFormatter("date_short", (value, language) => formatDate("date_short", value, language));
  listenLanguage(() => applyDocumentLanguage(getLanguage()));
  const shown = showLanguage(detectLanguage()).catch((error: unknown) => {
    // The client is worth more than its language: English is always there.
    console.warn("The texts of the chosen language can't be fetched:", error);
  });
  await Promise.race([shown, new Promise((resolve) => setTimeout(resolve, TEXTS_TIME_LIMIT_MS))]);
  applyDocumentLanguage(getLanguage());
}

/** Settles when texts can be shown in the user's language. */
export const i18nReady: Promise<void> = initialize();
