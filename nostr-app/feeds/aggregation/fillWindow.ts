/*
 * Asks a timeline for older pages, one at a time, until its oldest event is no newer than `since`.
 * The timeline's state is read anew before each page, as `loadMore` changes it, and `showState`
 * hears of each step.
 */
import { untilOnline } from "../../services/util/untilOnline.ts";
import type { FeedTimeline } from "../list/feedTimeline.ts";

const RETRY_AFTER_MS = 30_000;

/**
 * An empty list counts as complete: without an oldest event there is nothing to measure from.
 */
function isMissingNotes({ get }: Pick<FeedTimeline, "get">, since: number): boolean {
  const { loading, reachedEnd, timelineKey, events } = get();
  const oldest = events.at(-1);
  return (
    !loading && !reachedEnd && timelineKey !== undefined && oldest !== undefined && oldest.created_at > since
  );
}

/** What failed is tried again after a while. */
export type FillState = "idle" | "loading" | "failed";

/** Loads page after page until the list reaches back to `since`, in seconds. */
export async function fillWindow(
  timeline: Pick<FeedTimeline, "get" | "loadMore">,
  since: number,
  signal: AbortSignal,
  showState: (state: FillState) => void,
): Promise<void> {
  while (!signal.aborted && isMissingNotes(timeline, since)) {
    showState("loading");
    try {
      await timeline.loadMore();
    } catch (error) {
      // After an abort the caller hears no further state.
      if (signal.aborted) return;
      console.error("[feed] could not load earlier notes:", error);
      showState("failed");
      await untilOnline(RETRY_AFTER_MS, signal);
    }
  }
  if (!signal.aborted) showState("idle");
}
