import { useCallback, useSyncExternalStore } from "react";
import { threadService } from "../../services/singletons.ts";
import type { ThreadMap } from "../../services/threads/threadTree.ts";

/** The keys of the direct replies. */
export function useThread(stuffKey: string): readonly string[] {
  const listen = useCallback(
    (listener: () => void) => threadService.listenThread(stuffKey, listener),
    [stuffKey],
  );
  return useSyncExternalStore(listen, () => threadService.getThread(stuffKey));
}

/** The keys of all replies below, by what they answer. */
export function useAllDescendantThreads(stuffKey: string): ThreadMap {
  const listen = useCallback(
    (listener: () => void) => threadService.listenAllDescendantThreads(stuffKey, listener),
    [stuffKey],
  );
  return useSyncExternalStore(listen, () => threadService.getAllDescendantThreads(stuffKey));
}

/** The keys between a root and an event, the one nearest the root first. */
export function useAncestorChain(eventKey?: string, rootStuffKey?: string): readonly string[] {
  const listen = useCallback(
    (listener: () => void) => threadService.listenAncestorChain(eventKey ?? "", listener),
    [eventKey],
  );
  return useSyncExternalStore(listen, () => threadService.getAncestorChain(eventKey, rootStuffKey));
}

/** Every key that answers something, once. */
export function flattenThreadMap(threads: ThreadMap): string[] {
  return [...new Set([...threads.values()].flat())];
}
