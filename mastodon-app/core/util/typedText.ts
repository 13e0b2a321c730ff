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

/**
 * Letters that keyboards write by different characters: Arabic and Persian, old and new Romanian ones, and the Ukrainian
 * apostrophe. "I" is the capital of two letters; in Turkish the small one has no dot.
 */
const TWINS: Readonly<Record<string, string>> = {
  "\u064A": "\u06CC",
  "\u0643": "\u06A9",
  "\u0219": "\u015F",
  "\u021B": "\u0163",
  "\u2019": "'",
  "\u02BC": "'",
  ı: "i",
};
const ANY_TWIN = new RegExp(`[${Object.keys(TWINS).join("")}]`, "g");
/** Hashtags of different characters are different ones on servers, so only a search takes them for the same. */
const withoutTwins = (text: string) =>
  toComparable(text).replace(ANY_TWIN, (letter) => TWINS[letter] ?? letter);

/** For a search, which may find too much. */
export const includesTyped = (text: string, typed: string): boolean =>
  withoutTwins(text).includes(withoutTwins(typed));
