import { useEffect, useRef } from "preact/hooks";
import { useLocation } from "../../core/kit/links/router.tsx";
import { randomId } from "../../core/util/randomId.ts";

/** A browser that doesn't tell its entries apart finds nothing again, rather than another page's list. */
const readEntry = () => globalThis.navigation?.currentEntry?.key ?? randomId();

/**
 * Gives what names the history entry that showed this page last. Nothing on the home page: it stays, and its columns
 * would all have the same name.
 */
export function useHistoryKey(): () => string | undefined {
  const { pathname, search } = useLocation();
  const key = useRef<string>();
  key.current ??= readEntry();
  const place = useRef({ pathname, search });
  place.current = { pathname, search };

  useEffect(() => {
    const { navigation } = globalThis;
    // Closing a post that lay over the page shows the page in an entry of its own.
    const follow = () => {
      if (location.hash === `#${pathname}${search}`) key.current = readEntry();
    };
    follow();
    navigation?.addEventListener("currententrychange", follow);
    return () => navigation?.removeEventListener("currententrychange", follow);
  }, [pathname, search]);
  // Right also for those who kept it from an earlier drawing.
  return () => {
    const { current } = place;
    return current.pathname === "/" ? undefined : `${key.current} ${current.pathname}${current.search}`;
  };
}
