/** Joiners and the like, which nobody can see. */
export const INVISIBLE_CHARACTERS = /[\u200B-\u200D\uFEFF\u00AD]/gu;
const EMOJI_STYLES = /\uFE0F/gu;
const OTHER_WIDTHS = /[０-９Ａ-Ｚａ-ｚｦ-ﾟ]+/gu;
/**
 * Keyboards write one letter, or its apostrophe, by different characters: Arabic and Persian, old and new Romanian ones,
 * phones and Ukrainian ones. A Greek word changes its last letter while somebody types on.
 */
const TWINS: Readonly<Record<string, string>> = {
  "\u064A": "\u06CC",
  "\u0643": "\u06A9",
  "\u0219": "\u015F",
  "\u021B": "\u0163",
  ς: "σ",
  "\u2019": "'",
  "\u02BC": "'",
};
const ANY_TWIN = new RegExp(`[${Object.keys(TWINS).join("")}]`, "gu");

/** Equal for what looks equal, whatever the case, composition and width of its letters; accents count. */
export function toComparable(text: string): string {
  return (
    text
      .replace(OTHER_WIDTHS, (letters) => letters.normalize("NFKC"))
      .normalize("NFC")
      .toLowerCase()
      // A small "İ" keeps a dot of its own.
      .replaceAll("i\u0307", "i")
      .replace(ANY_TWIN, (letter) => TWINS[letter] ?? letter)
      // Not every joiner is typed.
      .replace(INVISIBLE_CHARACTERS, "")
      .replace(EMOJI_STYLES, "")
  );
}

/** "I" is the capital of two letters. As Turkish reads it, the small one has no dot. */
export const readAsTurkish = (text: string): string => text.replaceAll("I", "ı");

export function includesTyped(text: string, typed: string): boolean {
  const isIn = (text: string, typed: string) => toComparable(text).includes(toComparable(typed));
  return isIn(text, typed) || isIn(readAsTurkish(text), readAsTurkish(typed));
}
