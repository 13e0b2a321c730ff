/** Full-width letters and signs, and half-width kana, as Japanese keyboards write them. */
const OTHER_WIDTHS = /[\uFF01-\uFF9F]+/g;

/** Equal for what looks equal, whatever the case, composition and width of its letters. Accents count. */
export const toComparable = (text: string): string =>
  text
    .replace(OTHER_WIDTHS, (letters) => letters.normalize("NFKC"))
    .normalize("NFC")
    .toLowerCase()
    // A small "İ" keeps a dot of its own, and a Greek word its last letter while somebody types on.
    .replaceAll("i\u0307", "i")
    .replaceAll("ς", "σ");

/** "I" is the capital of two letters; in Turkish the small one has no dot. */
const withDots = (text: string) => toComparable(text).replaceAll("ı", "i");

/** For a search, which may find too much. */
export const includesTyped = (text: string, typed: string): boolean =>
  withDots(text).includes(withDots(typed));
