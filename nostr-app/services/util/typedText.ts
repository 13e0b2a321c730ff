/** Full-width letters and signs, and half-width kana, as Japanese keyboards write them. */
const OTHER_WIDTHS = /[\uFF01-\uFF9F]+/g;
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
const ANY_TWIN = new RegExp(`[${Object.keys(TWINS).join("")}]`, "g");
const INVISIBLE = /[\u200B-\u200D\uFEFF\u00AD]|\uFE0F/g;

/** Equal for what looks equal, whatever the case, composition and width of its letters. Accents count. */
export function toComparable(text: string): string {
  return (
    text
      .replace(OTHER_WIDTHS, (letters) => letters.normalize("NFKC"))
      .normalize("NFC")
      .toLowerCase()
      // A small "İ" keeps a dot of its own.
      .replaceAll("i\u0307", "i")
      .replace(ANY_TWIN, (letter) => TWINS[letter] ?? letter)
      .replace(INVISIBLE, "")
  );
}

/** "I" is the capital of two letters. As Turkish reads it, the small one has no dot. */
const readAsTurkish = (text: string): string => text.replaceAll("I", "ı");
const TURKISH_I = /[Iı]/;

interface TypedLetters {
  /** Without what nobody can see. */
  any: string[];
  /** Of those that Turkish may read differently. */
  turkish: string[];
}

/** A thousand notes are compared with the same words each time that a list changes. */
const knownLetters = new WeakMap<readonly string[], TypedLetters>();

function toLetters(typed: readonly string[]): TypedLetters {
  const known = knownLetters.get(typed);
  if (known) return known;
  const turkish = typed.filter((words) => TURKISH_I.test(words)).map(readAsTurkish);
  const letters = { any: typed.map(toComparable).filter(Boolean), turkish: turkish.map(toComparable) };
  knownLetters.set(typed, letters);
  return letters;
}

function includesOne(text: string, letters: string[]): boolean {
  const comparable = toComparable(text);
  return letters.some((words) => comparable.includes(words));
}

/** Whether a text holds one of those that were typed. The list must not change. */
export function includesTyped(text: string, typed: readonly string[]): boolean {
  const { any, turkish } = toLetters(typed);
  if (includesOne(text, any)) return true;
  return turkish.length > 0 && TURKISH_I.test(text) && includesOne(readAsTurkish(text), turkish);
}
