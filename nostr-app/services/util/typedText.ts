/** Full-width letters and signs, and half-width kana, as Japanese keyboards write them. */
const OTHER_WIDTHS = /[\uFF01-\uFF9F]+/g;
const INVISIBLE = /[\u200B-\u200D\uFEFF\u00AD]|\uFE0F/g;

/** Equal for what looks equal, whatever the case, composition and width of its letters. Accents count. */
export function toComparable(text: string): string {
  return (
    text
      .replace(OTHER_WIDTHS, (letters) => letters.normalize("NFKC"))
      .normalize("NFC")
      .toLowerCase()
      // A small "İ" keeps a dot of its own, and a Greek word its last letter while somebody types on.
      .replaceAll("i\u0307", "i")
      .replaceAll("ς", "σ")
      .replace(INVISIBLE, "")
      .replaceAll("\u2019", "'")
  );
}

function includesOne(text: string, typed: readonly string[]): boolean {
  const letters = toComparable(text);
  return typed.some((words) => letters.includes(toComparable(words)));
}

/** Whether a text holds one of those that were typed. */
export const includesTyped = (text: string, typed: readonly string[]): boolean =>
  includesOne(text, typed) ||
  // "I" is the capital of two letters: in Turkish the small one has no dot.
  (typed.some((words) => words.includes("ı")) && includesOne(text.replaceAll("I", "ı"), typed));
