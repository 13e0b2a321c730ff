import { isTyping } from "../kit/isTyping.ts";

const SIGNS: Partial<Record<string, string>> = {
  Slash: "/",
  Period: ".",
  BracketLeft: "[",
  BracketRight: "]",
};

/** What a key writes on a Latin keyboard, if it writes a letter or a digit of another script here */
export function findLatinKey({ key, code, shiftKey }: KeyboardEvent): string | undefined {
  const isForeign = /^[\p{L}\p{N}]$/u.test(key) && !/^[\p{Script=Latin}\d]$/u.test(key);
  // Where the key of the full stop writes a letter, the one of the slash writes the full stop.
  if (!isForeign && !(key === "." && code === "Slash")) return undefined;
  const [, letter] = /^(?:Key|Digit)(.)$/.exec(code) ?? [];
  return letter ? (shiftKey ? letter : letter.toLowerCase()) : SIGNS[code];
}

/**
 * Lets the keys of the client work on Russian, Greek or Hebrew keyboards, too: whoever hears of such a key gets the Latin
 * one in its place. What is typed stays as it is.
 */
export function readLatinKeys(): void {
  const translate = (event: KeyboardEvent) => {
    const latin = isTyping(event) ? undefined : findLatinKey(event);
    if (latin) Object.defineProperty(event, "key", { value: latin });
  };
  for (const type of ["keydown", "keyup"] as const) addEventListener(type, translate, { capture: true });
}
