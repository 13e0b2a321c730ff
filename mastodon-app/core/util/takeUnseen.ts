/** Leaves out what has been seen, and notes the rest. Some servers repeat posts, also within one page. */
export const takeUnseen = <Entry extends { id: string }>(
  entries: readonly Entry[],
  seen: Set<string>,
): Entry[] => entries.filter(({ id }) => !seen.has(id) && seen.add(id));
