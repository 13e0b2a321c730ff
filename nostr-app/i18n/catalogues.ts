import { ENGLISH } from "./en/texts.ts";

/** From message key to text, for one language. */
export type MessageCatalogue = Readonly<Record<string, string>>;

/** Writes a value in a language; texts name a formatter after a comma ("{{timestamp, date}}"). */
export type MessageFormatter = (value: unknown, language: string) => string;

const catalogues = new Map<string, MessageCatalogue>([["en", ENGLISH]]);
const formatters = new Map<string, MessageFormatter>();
const listeners = new Set<() => void>();
let chosenLanguage = "en";

export function getLanguage(): string {
  return chosenLanguage;
}

/** Screens show the new texts at their next drawing; listeners see to it. */
export function setLanguage(language: string): void {
  if (language === chosenLanguage) return;
  chosenLanguage = language;
  for (const listener of listeners) listener();
}

/** Returns what ends the listening. */
export function listenLanguage(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** To be called for a language, and for the one that fills its gaps, before it is chosen. */
export function addCatalogue(language: string, catalogue: MessageCatalogue): void {
  catalogues.set(language, catalogue);
}

export const hasCatalogue = (language: string): boolean => catalogues.has(language);

export function addFormatter(name: string, formatter: MessageFormatter): void {
  formatters.set(name, formatter);
}

export function getFormatter(name: string): MessageFormatter | undefined {
  return formatters.get(name);
}

/** Where a text is looked for: "zh-TW" is filled up from "zh", and everything from English. */
export function listCatalogues(): { language: string; catalogue: MessageCatalogue }[] {
  const languages = new Set([chosenLanguage, chosenLanguage.replace(/-.*/, ""), "en"]);
  return [...languages].flatMap((language) => {
    const catalogue = catalogues.get(language);
    return catalogue ? [{ language, catalogue }] : [];
  });
}
