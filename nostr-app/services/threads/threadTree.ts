type Listener = () => void;

const NO_KEYS: readonly string[] = [];
const NO_CHAIN: readonly string[] = [];
const NO_THREADS: ReadonlyMap<string, readonly string[]> = new Map();

/** Keys of replies by the key of what they answer. */
export type ThreadMap = ReadonlyMap<string, readonly string[]>;

function createListeners() {
  const listenersByKey = new Map<string, Set<Listener>>();
  return {
    listen(key: string, listener: Listener): () => void {
      const listeners = listenersByKey.get(key) ?? new Set();
      listenersByKey.set(key, listeners.add(listener));
      return () => {
        listeners.delete(listener);
        if (listeners.size === 0 && listenersByKey.get(key) === listeners) listenersByKey.delete(key);
      };
    },
    notify(keys: Iterable<string>): void {
      for (const key of keys) for (const listener of [...(listenersByKey.get(key) ?? [])]) listener();
    },
  };
}

/**
 * Who answers whom. Each getter gives the same object until something below its key changes, so that screens can use
 * it as a snapshot.
 */
export function createThreadTree() {
  const threadMap = new Map<string, readonly string[]>();
  const parentKeyMap = new Map<string, string>();
  const descendantCache = new Map<string, ThreadMap>();
  const ancestorChainCache = new Map<string, readonly string[]>();
  const threadListeners = createListeners();
  const allDescendantThreadsListeners = createListeners();
  const ancestorChainListeners = createListeners();

  /** The key's ancestors, the nearest first, until `end` or the last one known. */
  function* climb(key: string, end?: string): Generator<string> {
    const seen = new Set([key]);
    let parent = parentKeyMap.get(key);
    while (parent !== undefined && parent !== end && !seen.has(parent)) {
      yield parent;
      seen.add(parent);
      parent = parentKeyMap.get(parent);
    }
  }

  function readAllDescendantThreads(key: string): ThreadMap {
    const threads = new Map<string, readonly string[]>();
    const waiting = [key];
    for (let next = waiting.pop(); next !== undefined; next = waiting.pop()) {
      const replies = threadMap.get(next);
      if (!replies || threads.has(next)) continue;
      threads.set(next, replies);
      for (const reply of replies) waiting.push(reply);
    }
    return threads.size > 0 ? threads : NO_THREADS;
  }

  return {
    isFiled: (key: string): boolean => parentKeyMap.has(key),

    /** Files new replies, and makes new lists for the parents of replies that came once more. */
    file(replies: [key: string, parentKey: string][], repeatedKeys: string[]): void {
      const newKeys = new Map<string, string[]>();
      for (const [key, parentKey] of replies) {
        parentKeyMap.set(key, parentKey);
        newKeys.set(parentKey, [...(newKeys.get(parentKey) ?? []), key]);
      }
      const touched = new Set(newKeys.keys());
      for (const key of repeatedKeys) {
        const parentKey = parentKeyMap.get(key);
        if (parentKey !== undefined) touched.add(parentKey);
      }
      for (const parentKey of touched) {
        threadMap.set(parentKey, [...(threadMap.get(parentKey) ?? []), ...(newKeys.get(parentKey) ?? [])]);
      }

      const changed = new Set<string>();
      for (const key of touched) {
        // Above one that is there already all are: in a long talk each answers the last.
        let next: string | undefined = key;
        for (; next !== undefined && !changed.has(next); next = parentKeyMap.get(next)) changed.add(next);
      }
      for (const key of changed) descendantCache.delete(key);
      if (replies.length > 0) ancestorChainCache.clear();
      threadListeners.notify(touched);
      allDescendantThreadsListeners.notify(changed);
      const below = new Set(replies.map(([key]) => key));
      // What is added on the way is visited, too.
      for (const key of below) for (const reply of threadMap.get(key) ?? NO_KEYS) below.add(reply);
      ancestorChainListeners.notify(below);
    },

    getThread: (key: string): readonly string[] => threadMap.get(key) ?? NO_KEYS,

    getAllDescendantThreads(key: string): ThreadMap {
      const threads = descendantCache.get(key) ?? readAllDescendantThreads(key);
      // Most notes have no answers: for them it is always the same object anyway.
      if (threads !== NO_THREADS) descendantCache.set(key, threads);
      return threads;
    },

    /** The keys between the root and the key, the one nearest the root first. */
    getAncestorChain(key: string | undefined, rootKey: string | undefined): readonly string[] {
      if (!key || !rootKey || key === rootKey) return NO_CHAIN;
      const cacheKey = `${key}:${rootKey}`;
      const known = ancestorChainCache.get(cacheKey);
      if (known) return known;
      const ancestors = [...climb(key, rootKey)].reverse();
      const chain = ancestors.length > 0 ? ancestors : NO_CHAIN;
      ancestorChainCache.set(cacheKey, chain);
      return chain;
    },

    /** All that stands below the key. */
    getDescendantReplyIds: (key: string): string[] => [
      ...new Set([...readAllDescendantThreads(key).values()].flat()),
    ],

    listenThread: threadListeners.listen,
    listenAllDescendantThreads: allDescendantThreadsListeners.listen,
    listenAncestorChain: ancestorChainListeners.listen,
  };
}
