import { useCallback, useMemo, useSyncExternalStore } from "react";
import { type ResolvedStuff, resolveStuff, type Stuff } from "../../services/threads/stuff.ts";
import type { StuffStats } from "./stuffStats.ts";
import { stuffStatsService } from "./stuffStatsService.ts";

export const useStuff = (stuff: Stuff | null | undefined): ResolvedStuff =>
  useMemo(() => resolveStuff(stuff), [stuff]);

/** What people have done with it; nothing as long as nobody is known to have done anything. */
export function useStuffStats(stuffKey: string): StuffStats | undefined {
  const subscribe = useCallback(
    (callback: () => void) => stuffStatsService.subscribeStuffStats(stuffKey, callback),
    [stuffKey],
  );
  return useSyncExternalStore(subscribe, () => stuffStatsService.getStuffStats(stuffKey));
}
