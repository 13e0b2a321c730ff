import { useCallback, useSyncExternalStore } from "preact/compat";
import { type Entries, subscribeEntry } from "./entries.ts";

/**
 * One entry of a map in `states`: `useEntry(states.statuses, statusKey(id, instance))`. Draws again only when it
 * changes.
 */
export function useEntry<Entry>(entries: Entries<Entry>, key: string | null | undefined): Entry | undefined {
  const subscribe = useCallback(
    (listener: () => void) => (key ? subscribeEntry(entries, key, listener) : () => {}),
    [entries, key],
  );
  return useSyncExternalStore(subscribe, () => (key ? entries[key] : undefined));
}
