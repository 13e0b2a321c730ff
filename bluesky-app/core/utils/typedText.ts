/** Joiners and the like, which nobody can see. */
export const INVISIBLE_CHARACTERS = /[\u200B-\u200D\uFEFF\u00AD]/gu;
const EMOJI_STYLES = /\uFE0F/gu;
const OTHER_WIDTHS = /[０-９Ａ-Ｚａ-ｚｦ-ﾟ]+/gu;

/**
 * Equal for what looks equal, whatever the case, composition and width of its letters; accents count. Phones write other
 * apostrophes than keyboards, and not every joiner is typed.
 */
export function toComparable(text: string): string {
  return (
    text
      .replace(OTHER_WIDTHS, (letters) => letters.normalize("NFKC"))
      .normalize("NFC")
      .toLowerCase()
      // A small "İ" keeps a dot of its own, and a Greek word its last letter while somebody types on.
      .replaceAll("i\u0307", "i")
      .replaceAll("ς", "σ")
      .replace(INVISIBLE_CHARACTERS, "")
      .replace(EMOJI_STYLES, "")
      .replaceAll("\u2019", "'")
  );
}

/** "I" is the capital of two letters. As Turkish reads it, the small one has no dot. */
export const readAsTurkish = (text: string): string => text.replaceAll("I", "ı");

export function includesTyped(text: string, typed: string): boolean {
  const isIn = (text: string, typed: string) => toComparable(text).includes(toComparable(typed));
  return isIn(text, typed) || isIn(readAsTurkish(text), readAsTurkish(typed));
}
