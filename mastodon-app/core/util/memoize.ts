import { type Memoized, memoize as microMemoize } from "micro-memoize";
import { isSameValue } from "./isSameValue.ts";

declare global {
  /** The memoiser itself, for a look from outside. */
  var _memoize: typeof microMemoize | undefined;
}

globalThis._memoize = microMemoize;

export interface MemoizeOptions {
  /** Milliseconds after which a result is forgotten. */
  expires?: number;
}

const MAX_ENTRIES = 30;

/**
 * Keeps the last 30 results of a function by what is in its arguments; `cache.clear()` forgets them all. A call that
 * threw, was refused or was aborted is forgotten at once.
 */
export function memoize<Args extends unknown[], Result>(
  work: (...args: Args) => Result,
  options: MemoizeOptions = {},
): Memoized<(...args: Args) => Result, object> {
  return microMemoize(work, {
    ...options,
    // Only promises are treated differently for it.
    async: true,
    isKeyItemEqual: isSameValue,
    maxSize: MAX_ENTRIES,
  });
}

/** `memoize` for functions that ask a server. */
export function memoizeAsync<Args extends unknown[], Result>(
  work: (...args: Args) => Promise<Result>,
  options?: MemoizeOptions,
) {
  return memoize(work, options);
}
