import DataLoader from "dataloader";
import { BoundedMap } from "./boundedMap.ts";

export interface LoaderOptions<K, V> {
  /** Begins to load all these keys, and gives a promise for each. */
  loadEach: (keys: readonly K[]) => Promise<V>[];
  /** How many results are remembered; none, unless given. */
  cacheSize?: number;
  getCacheKey: (key: K) => string;
  /** Milliseconds in which keys are gathered; only those of the same moment, unless given. */
  gatherFor?: number;
  maxBatchSize?: number;
}

export type Loader<K, V> = ReturnType<typeof createLoader<K, V>>;

/** Gathers keys that are asked for at about the same time. Each is there as soon as its own result is. */
export function createLoader<K, V>(options: LoaderOptions<K, V>) {
  const { loadEach, cacheSize, getCacheKey, gatherFor, maxBatchSize } = options;
  const cache = cacheSize ? new BoundedMap<string, Promise<Promise<V>>>({ maxSize: cacheSize }) : null;
  const loader = new DataLoader<K, Promise<V>, string>(
    async (keys) => {
      const results = loadEach(keys);
      // A failure is no result: the next one who asks starts anew.
      for (const [index, key] of keys.entries()) results[index]?.catch(() => loader.clear(key));
      return results;
    },
    {
      cache: cache !== null,
      cacheMap: cache,
      cacheKeyFn: getCacheKey,
      ...(maxBatchSize && { maxBatchSize }),
      ...(gatherFor && { batchScheduleFn: (dispatch) => setTimeout(dispatch, gatherFor) }),
    },
  );
  return {
    load: async (key: K): Promise<V> => loader.load(key),
    clear: (key: K): void => void loader.clear(key),
    /** Makes this the result for the key, whatever it was. */
    replace: (key: K, value: V): void => void loader.clear(key).prime(key, Promise.resolve(value)),
    /** Whether the key was loaded already, or is being loaded. */
    has: (key: K): boolean => cache?.has(getCacheKey(key)) ?? false,
  };
}
