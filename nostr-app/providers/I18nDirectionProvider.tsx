import { Direction } from "radix-ui";
import { type ReactNode, useSyncExternalStore } from "react";
import { getLanguage, listenLanguage } from "../i18n/catalogues.ts";
import { isRtlLanguage } from "../i18n/isRtlLanguage.ts";

/** Tells menus, tabs and the like in which direction the interface is read. The outermost provider. */
export function I18nDirectionProvider({ children }: { children: ReactNode }) {
  const language = useSyncExternalStore(listenLanguage, getLanguage);
  return <Direction.Provider dir={isRtlLanguage(language) ? "rtl" : "ltr"}>{children}</Direction.Provider>;
}
