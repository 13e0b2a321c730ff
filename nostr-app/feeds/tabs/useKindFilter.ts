import { useMemo, useSyncExternalStore } from "react";
import { StorageKey } from "../../services/constants/storageKeys.ts";
import { localStorageService } from "../../services/singletons.ts";
import { createStore } from "../../services/util/store.ts";

const read = () => ({
  /** What feeds without a choice of their own show. */
  showKinds: localStorageService.getShowKinds(),
  /** The kinds of one feed. Another function once any choice has changed. */
  getShowKinds: (feedId: string): number[] => localStorageService.getShowKindsForFeed(feedId),
});

const store = createStore({ choices: read() });
const announce = () => store.set({ choices: read() });

localStorageService.listenChanges((key) => {
  if (key === StorageKey.SHOW_KINDS || key === StorageKey.SHOW_KINDS_MAP) announce();
});

const UPDATES = {
  updateShowKinds(kinds: number[]) {
    localStorageService.setShowKinds(kinds);
    announce();
  },
  updateShowKindsForFeed(feedId: string, kinds: number[]) {
    localStorageService.setShowKindsForFeed(feedId, kinds);
    announce();
  },
  /** The feed follows the others again. */
  clearShowKindsForFeed(feedId: string) {
    localStorageService.clearShowKindsForFeed(feedId);
    announce();
  },
};

/** Which kinds of notes the user wants to see in which feed. */
export function useKindFilter() {
  const { choices } = useSyncExternalStore(store.listen, store.get);
  return useMemo(() => ({ ...choices, ...UPDATES }), [choices]);
}
