import { getInterfaceLanguage } from "./catalogRuntime.ts";

/** Ends a sentence whose last words are a link. */
export const fullStop = (): string => (/^(ja|zh)\b/.test(getInterfaceLanguage()) ? "。" : ".");
