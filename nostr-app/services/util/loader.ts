import DataLoader from "dataloader";
import { BoundedMap } from "./boundedMap.ts";

export interface LoaderOptions<K, V> {
  /** Begins to load all these keys, and gives a promise for each. */
  loadEach: (keys: readonly K[]) => Promise<V>[];
  /** How many results are remembered; none, unless given. */
  cacheSize?: number;
  /** How long a result is remembered; as long as there is room, unless given. */
  getFreshTimeMs?: (key: K) => number;
  getCacheKey: (key: K) => string;
  /** Milliseconds in which keys are gathered; only those of the same moment, unless given. */
  gatherFor?: number;
  maxBatchSize?: number;
}

export type Loader<K, V> = ReturnType<typeof createLoader<K, V>>;

/** Gathers keys that are asked for at about the same time. Each is there as soon as its own result is. */
export function createLoader<K, V>(options: LoaderOptions<K, V>) {
  const { loadEach, cacheSize, getCacheKey, gatherFor, maxBatchSize } = options;
  const { getFreshTimeMs = () => Number.POSITIVE_INFINITY } = options;
  const cache = cacheSize
    ? new BoundedMap<string, { result: Promise<V>; sinceMs: number }>({ maxSize: cacheSize })
    : null;

  const createBatcher = (): DataLoader<K, Promise<V>> =>
    new DataLoader(
      async (keys) => {
        // The kit holds on to its last batch, which may be large.
        batcher = createBatcher();
        return loadEach(keys);
      },
      {
        cache: false,
        ...(maxBatchSize && { maxBatchSize }),
        ...(gatherFor && { batchScheduleFn: (dispatch) => setTimeout(dispatch, gatherFor) }),
      },
    );
  let batcher = createBatcher();
  const loadAnew = async (key: K): Promise<V> => batcher.load(key);
  const remember = (key: K, result: Promise<V>) =>
    void cache?.set(getCacheKey(key), { result, sinceMs: Date.now() });
  function find(key: K): Promise<V> | undefined {
    const known = cache?.get(getCacheKey(key));
    // The clock may be set back.
    const isFresh = known && Math.abs(Date.now() - known.sinceMs) < getFreshTimeMs(key);
    return isFresh ? known.result : undefined;
  }

  return {
    /** What is known, or being loaded, waits for no batch. */
    load(key: K): Promise<V> {
      const known = find(key);
      if (known) return known;
      const loading = loadAnew(key);
      remember(key, loading);
      // A failure is no result: the next one who asks starts anew.
      const cacheKey = getCacheKey(key);
      loading.catch(() => cache?.get(cacheKey)?.result === loading && cache.delete(cacheKey));
      return loading;
    },
    clear: (key: K): void => void cache?.delete(getCacheKey(key)),
    /** Makes this the result for the key, whatever it was. */
    replace: (key: K, value: V): void => remember(key, Promise.resolve(value)),
    /** Whether the key was loaded already, or is being loaded. */
    has: (key: K): boolean => find(key) !== undefined,
  };
}
