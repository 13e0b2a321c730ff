import { useCallback, useSyncExternalStore } from "react";
import type { PollResults } from "./createPollResultsService.ts";
import { pollResultsService } from "./pollResultsService.ts";

/** What a poll has come to; nothing until somebody has asked. */
export function usePollResults(pollId: string): PollResults | undefined {
  const subscribe = useCallback(
    (callback: () => void) => pollResultsService.subscribePollResults(pollId, callback),
    [pollId],
  );
  return useSyncExternalStore(subscribe, () => pollResultsService.getPollResults(pollId));
}
