import { useLayoutEffect } from "preact/hooks";
import { isFromBarred, watchBarredPeople } from "../../core/state/barredPeople.ts";
import { leaveOutPosts, type TimelineEntry } from "./grouping.ts";

interface RevisableList {
  revise: (change: (entries: readonly TimelineEntry[]) => readonly TimelineEntry[]) => void;
}

/** The posts of whoever the user mutes or blocks leave the list at once. */
export function useBarredPeople(list: RevisableList, isWanted = true): void {
  useLayoutEffect(() => {
    if (!isWanted) return;
    const leaveOut = () => list.revise((entries) => leaveOutPosts(entries, isFromBarred));
    leaveOut();
    return watchBarredPeople(leaveOut);
  }, []);
}
