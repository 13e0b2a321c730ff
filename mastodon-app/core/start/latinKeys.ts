import { isTyping } from "../kit/isTyping.ts";
import { attempt } from "../util/attempt.ts";

const SIGNS: Partial<Record<string, string>> = {
  Slash: "/",
  Period: ".",
  BracketLeft: "[",
  BracketRight: "]",
};

const isLatin = (language: string) =>
  (attempt(() => new Intl.Locale(language).maximize().script) ?? "Latn") === "Latn";

/**
 * What a key writes on a Latin keyboard, if it writes a letter or a digit of another script here
 *
 * @param languages What the user reads
 */
export function findLatinKey(
  { key, code, shiftKey }: KeyboardEvent,
  languages: readonly string[],
): string | undefined {
  if (key === "؟") return "?";
  const isForeign = /^[\p{L}\p{N}]$/u.test(key) && !/^[\p{Script=Latin}\d]$/u.test(key);
  // Where the key of the full stop writes a letter, the one of the slash writes the full stop. Turkish has no other for it.
  if (!isForeign && !(key === "." && code === "Slash" && !languages.every(isLatin))) return undefined;
  const [, letter] = /^(?:Key|Digit)(.)$/.exec(code) ?? [];
  return letter ? (shiftKey ? letter : letter.toLowerCase()) : SIGNS[code];
}

/**
 * Lets the keys of the client work on Russian, Greek or Hebrew keyboards, too: whoever hears of such a key gets the Latin
 * one in its place. What is typed stays as it is.
 */
export function readLatinKeys(): void {
  const translate = (event: KeyboardEvent) => {
    const latin = isTyping(event) ? undefined : findLatinKey(event, navigator.languages);
    if (latin) Object.defineProperty(event, "key", { value: latin });
  };
  for (const type of ["keydown", "keyup"] as const) addEventListener(type, translate, { capture: true });
}
