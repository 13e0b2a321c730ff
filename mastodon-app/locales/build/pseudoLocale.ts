import type { MessagePart } from "../messageFormat.ts";

const LETTERS = "abcdefghijklmnopqrstuwyzABCDEFGHIJKLMNOPQRSTUWYZ";
const ACCENTED = "áƀćďéƒǵĥíĵķĺɱńóƥɋŕśťúŵýźÁƁĆĎÉƑǴĤÍĴĶĹṀŃÓƤɊŔŚŤÚŴÝŹ";

/** Writes a message in letters that show at a glance which texts don't come from a catalog. */
export function accentMessage(parts: MessagePart[]): MessagePart[] {
  return parts.map((part) => {
    if (typeof part === "string") return accent(part);
    if (part.length === 1) return part;
    const [name, kind, cases] = part;
    const accented = Object.entries(cases).map(([key, value]) => [key, accentMessage(value)]);
    return [name, kind, Object.fromEntries(accented)];
  });
}

function accent(text: string): string {
  return text
    .split(/(<\/?[a-zA-Z0-9]+\/?>)/)
    .map((piece, index) =>
      index % 2 === 1
        ? piece
        : piece.replace(/[a-zA-Z]/g, (letter) => ACCENTED[LETTERS.indexOf(letter)] ?? letter),
    )
    .join("");
}
