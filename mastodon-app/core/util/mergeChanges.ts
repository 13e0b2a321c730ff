import { isSameValue } from "./isSameValue.ts";

/**
 * What somebody wants who has seen an older copy: what they left alone stays as it is now, since another tab or device may
 * have changed it.
 */
export function mergeChanges<Wanted extends object>(
  wanted: Wanted,
  seen: Partial<Wanted>,
  now: Partial<Wanted>,
): Wanted {
  const kept = Object.entries(now).filter(
    ([name]) => name in wanted && isSameValue(wanted[name as keyof Wanted], seen[name as keyof Wanted]),
  );
  return { ...wanted, ...Object.fromEntries(kept) };
}
