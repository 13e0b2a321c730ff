import { useSyncExternalStore } from "react";
import { getLanguage, listenLanguage } from "../../i18n/catalogues.ts";
import { lookupMessage } from "../../i18n/lookupMessage.ts";

/** Looks up texts while drawing, and draws anew when the user chooses another language. */
export function useMessages(): typeof lookupMessage {
  useSyncExternalStore(listenLanguage, getLanguage);
  return lookupMessage;
}
