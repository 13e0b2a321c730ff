import { createHash } from "node:crypto";

const DIGITS = "0123456789ABCDEFGHJKMNPQRSTVWXYZ";

/** Older ids come first, on servers that write them as numbers and on those that write "01JF…". */
export const compareIds = (a: string, b: string): number =>
  a.length - b.length || (a < b ? -1 : Number(a > b));

/** An id of 26 letters and digits: ten for the time, the others from what it names. */
export function createSortableId(ms: number, name: string): string {
  let time = "";
  for (let rest = Math.max(0, Math.floor(ms)); time.length < 10; rest = Math.floor(rest / 32)) {
    time = `${DIGITS[rest % 32]}${time}`;
  }
  const bytes = createHash("sha256").update(name).digest().subarray(0, 16);
  return time + [...bytes].map((byte) => DIGITS[byte % 32]).join("");
}
