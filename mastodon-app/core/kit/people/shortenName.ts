const LONGEST = 200;

/** A name as far as there is room for it: some servers let people choose one as long as a book. */
export function shortenName(name: string): string {
  return name.length > LONGEST ? `${name.slice(0, LONGEST).replace(/\p{Cs}$/u, "")}…` : name;
}
