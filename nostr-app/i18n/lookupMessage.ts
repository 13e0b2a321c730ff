import { getFormatter, getLanguage, listCatalogues } from "./catalogues.ts";
import { isRtlLanguage } from "./isRtlLanguage.ts";

/** By the names of the placeholders. A numeric `count` also chooses the plural form. */
export type MessageValues = Readonly<Record<string, string | number | Date | null | undefined>>;

/** A name, and after a comma the formatter that writes its value. */
const PLACEHOLDER = /\{\{\s*([^{},\s]+)\s*(?:,\s*([^{}\s]+)\s*)?\}\}/g;

const pluralRules = new Map<string, Intl.PluralRules>();

function getPluralSuffix(language: string, count: number): string {
  const rules = pluralRules.get(language) ?? new Intl.PluralRules(language);
  pluralRules.set(language, rules);
  return `_${rules.select(count)}`;
}

function findText(key: string, count: unknown): string | undefined {
  for (const { language, catalogue } of listCatalogues()) {
    const keys = typeof count === "number" ? [key + getPluralSuffix(language, count), key] : [key];
    const found = keys.find((candidate) => Object.hasOwn(catalogue, candidate));
    if (found !== undefined) return catalogue[found];
  }
  return undefined;
}

/** These run in the same direction wherever they stand, also with a unit or a "v" beside them. */
const WORD_OR_NUMBER = /^\p{M}*[\p{L}\p{N}_][\p{L}\p{M}\p{N}_]*(?:[.,][\p{L}\p{M}\p{N}_]+)*$/u;

const RTL_LETTER = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/;

/**
 * Lets a value run in its own direction among others: "Greta H." keeps its full stop behind it, an address its slash.
 * A name from right to left gets a mark in front: `dir="auto"` would turn the sentence that begins with it.
 */
function isolate(value: string): string {
  if (!isRtlLanguage(getLanguage())) return RTL_LETTER.test(value) ? `\u200e\u2068${value}\u2069` : value;
  return value === "" || WORD_OR_NUMBER.test(value) ? value : `\u2068${value}\u2069`;
}

/** The text of a key in the chosen language, with its placeholders filled. A key without a text is its own text. */
export function lookupMessage(key: string, values: MessageValues = {}): string {
  const text = findText(key, values.count) ?? key;
  // One pass with a function: what a value contains is never read as a placeholder or a pattern.
  return text.replace(PLACEHOLDER, (placeholder, name: string, formatterName?: string) => {
    const value = Object.hasOwn(values, name) ? values[name] : undefined;
    if (value === undefined || value === null) return placeholder;
    const format = formatterName === undefined ? undefined : getFormatter(formatterName);
    return isolate(format ? format(value, getLanguage()) : String(value));
  });
}
