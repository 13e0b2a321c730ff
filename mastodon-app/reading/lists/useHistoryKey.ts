import { useEffect, useRef } from "preact/hooks";
import { useLocation } from "../../core/kit/links/router.tsx";
import { ENTRY_EVENTS, getEntryKey } from "../../core/util/historyEntry.ts";

/** By the entry of an open post: the entry that showed the page behind it */
const entriesBehind = new Map<string, string>();

/**
 * Gives what names the history entry that showed this page last. Nothing on the home page: it stays, and its columns
 * would all have the same name.
 */
export function useHistoryKey(): () => string | undefined {
  const { pathname, search } = useLocation();
  const isOnTop = () => location.hash === `#${pathname}${search}`;
  const key = useRef<string>();
  key.current ??= (!isOnTop() && entriesBehind.get(getEntryKey())) || getEntryKey();
  const place = useRef({ pathname, search });
  place.current = { pathname, search };

  useEffect(() => {
    const end = new AbortController();
    const follow = () => {
      const entry = getEntryKey();
      // Closing a post that lay over the page shows the page in an entry of its own.
      if (isOnTop()) key.current = entry;
      else if (key.current) entriesBehind.set(entry, key.current);
    };
    follow();
    for (const type of ENTRY_EVENTS) addEventListener(type, follow, { signal: end.signal });
    return () => end.abort();
  }, [pathname, search]);
  // Right also for those who kept it from an earlier drawing.
  return () => {
    const { current } = place;
    return current.pathname === "/" ? undefined : `${key.current} ${current.pathname}${current.search}`;
  };
}
