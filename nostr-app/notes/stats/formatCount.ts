const MAX_SHOWN = 99;

/** A number beside a button: nothing for 0, and no more than two digits. */
export function formatCount(count?: number): number | string {
  if (!count || count < 0) return "";
  return count > MAX_SHOWN ? `${MAX_SHOWN}+` : count;
}
