import { readText } from "../readers.ts";

/** Functions that make the browser load an address. */
const URL_FUNC_RE = /\b(?:url|image-set|-webkit-image-set|image|cross-fade|element)\s*\(/i;

/** A text field that shows dots looks like one for a password. */
export const hidesTyping = (property: string): boolean => property.toLowerCase() === "-webkit-text-security";

export function assertSafeCssValue(property: string, value: string): void {
  if (URL_FUNC_RE.test(value)) throw new Error(`disallowed url() in ${property}`);
}

/** For raw text, in which an escape could spell a function's name. */
export function assertSafeInlineStyleValue(property: string, value: string): void {
  if (value.includes("\\")) throw new Error(`disallowed escape in ${property}`);
  assertSafeCssValue(property, value);
}

/** Whatever the value is, its text form is what gets written. */
export function assertSafeSvgValue(attribute: string, value: unknown): void {
  const text = readText(value);
  assertSafeCssValue(attribute, text);
  if (text.includes("\\")) throw new Error(`disallowed escape in ${attribute}`);
}

/** The text as a browser reads it. */
export function decodeCssEscapes(text: string): string {
  return text.replace(
    /\\(?:([0-9a-f]{1,6})(?:\r\n|\s)?|(\r\n|[\s\S]))/gi,
    (_, hex?: string, character?: string) => {
      if (hex === undefined) return character && /[\r\n\f]/.test(character) ? "" : (character ?? "");
      const code = Number.parseInt(hex, 16);
      return code === 0 || code > 0x10ffff ? "\ufffd" : String.fromCodePoint(code);
    },
  );
}

/** A literal that means exactly this text, and that nothing in the text can end. */
export function cssStringLiteral(text: string): string {
  const escaped = text.replace(
    // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what has to be escaped
    /["\\<\u0000-\u001f\u007f]/g,
    (character) => `\\${character.charCodeAt(0).toString(16)} `,
  );
  return `"${escaped}"`;
}
