import { useMemo } from "preact/hooks";
import { isFromBarred } from "../../core/state/barredPeople.ts";
import { useBarrings } from "../../core/state/useBarrings.ts";
import { leaveOutPosts, type TimelineEntry } from "./grouping.ts";

/** What a list shows: the posts of whoever the user mutes or blocks leave at once, and are back with them. */
export function useUnbarredEntries(
  entries: readonly TimelineEntry[],
  isWanted = true,
): readonly TimelineEntry[] {
  const barrings = useBarrings();
  return useMemo(
    () => (isWanted ? leaveOutPosts(entries, isFromBarred) : entries),
    [entries, isWanted, barrings],
  );
}
