import { useSyncExternalStore } from "react";
import { isShownRunning, listenRuns } from "../../services/util/singleRuns.ts";

/** Whether to show that a step of this name is under way (see `runOnce`). */
export const useIsRunning = (name: string): boolean =>
  useSyncExternalStore(listenRuns, () => isShownRunning(name));
