import { useLayoutEffect, useRef } from "preact/hooks";
import { type Location, matchPath, useLocation } from "../kit/links/router.tsx";
import { type PageLocation, states } from "../state/states.ts";
import { store } from "../storage/store.ts";
import { getEntryKey } from "../util/historyEntry.ts";

/** By the history entry of a post: Back and Forward lead to it without a link that says where it was opened from. */
const pagesBehind = new Map<string, PageLocation>();

/**
 * The location whose page is drawn: behind an open post the one that it was opened from, also after a reload and after
 * Forward.
 */
export function usePageBehindPost(): Partial<Location> {
  const location = useLocation();
  const behind = useRef<PageLocation | null>(null);
  const isPostOpen = Boolean(matchPath("/:instance?/s/:id", location.pathname));
  if (!isPostOpen) behind.current = null;
  else if (!behind.current) {
    behind.current = pagesBehind.get(getEntryKey()) ?? states.prevLocation;
    states.prevLocation = behind.current;
  }
  const kept = behind.current;

  useLayoutEffect(() => {
    if (kept) pagesBehind.set(getEntryKey(), kept);
  }, [location, kept]);

  useLayoutEffect(() => {
    if (!isPostOpen) {
      states.prevLocation = null;
      store.session.del("prevLocation");
    } else if (kept) {
      store.session.setJSON("prevLocation", { pathname: kept.pathname, search: kept.search });
    }
    // Links note where they were pressed, also those that lead to no post.
  }, [isPostOpen, kept, location]);

  return (isPostOpen && kept) || location;
}
