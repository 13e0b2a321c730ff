import { useLayoutEffect, useRef } from "preact/hooks";
import { type Location, matchPath, useLocation } from "../kit/links/router.tsx";
import { states } from "../state/states.ts";
import { store } from "../storage/store.ts";

/** The location whose page is drawn: behind an open post the one that it was opened from, also after a reload. */
export function usePageBehindPost(): Partial<Location> {
  const location = useLocation();
  const behind = useRef<Partial<Location> | null>(null);
  const isPostOpen = Boolean(matchPath("/:instance?/s/:id", location.pathname));
  if (!isPostOpen) behind.current = null;
  else behind.current ??= states.prevLocation;
  const kept = behind.current;

  useLayoutEffect(() => {
    if (!isPostOpen) {
      states.prevLocation = null;
      store.session.del("prevLocation");
    } else if (kept) {
      store.session.setJSON("prevLocation", { pathname: kept.pathname, search: kept.search });
    }
  }, [isPostOpen, kept]);

  return (isPostOpen && kept) || location;
}
