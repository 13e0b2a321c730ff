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

/** Without what nobody can see. A thousand notes are compared with the same words each time that a list changes. */
const knownLetters = new WeakMap<readonly string[], string[]>();

function toLetters(typed: readonly string[]): string[] {
  const letters = knownLetters.get(typed) ?? typed.map(toComparable).filter(Boolean);
  knownLetters.set(typed, letters);
  return letters;
}

function includesOne(text: string, letters: string[]): boolean {
  const comparable = toComparable(text);
  return letters.some((words) => comparable.includes(words));
}

/** Whether a text holds one of those that were typed. The list must not change. */
export function includesTyped(text: string, typed: readonly string[]): boolean {
  const letters = toLetters(typed);
  if (includesOne(text, letters)) return true;
  // "I" is the capital of two letters: in Turkish the small one has no dot.
  return (
    text.includes("I") &&
    letters.some((words) => words.includes("ı")) &&
    includesOne(text.replaceAll("I", "ı"), letters)
  );
}
