const LONGEST = 200;

/**
 * A name as far as there is room for it: some servers let people choose one as long as a book. A post that waits for its
 * time has no author's name.
 */
export function shortenName(name: string | undefined): string {
  if (!name) return "";
  return name.length > LONGEST ? `${name.slice(0, LONGEST).replace(/\p{Cs}$/u, "")}…` : name;
}
