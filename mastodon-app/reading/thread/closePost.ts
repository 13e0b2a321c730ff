import { navigate } from "../../core/kit/links/router.tsx";
import { opensElsewhere } from "../../core/util/opensElsewhere.ts";

export const isPostPath = (path: string) => /^\/(?:[^/]+\/)?s\/[^/]+$/.test(path);

const readRoute = ({ url }: NavigationHistoryEntry) => (url && new URL(url).hash.slice(1)) || "/";
const isPost = (entry: NavigationHistoryEntry) => isPostPath(readRoute(entry).split("?")[0] ?? "");

/**
 * Leads to the page behind a post, back past all posts where it is the one before them: later steps back open none that was
 * closed. Takes a press on a link there, too, unless it asks for another tab or window.
 */
export function closePost(closeLink: string, event?: MouseEvent): void {
  if (event && opensElsewhere(event)) return;
  event?.preventDefault();
  const { navigation } = globalThis;
  const current = navigation?.currentEntry?.index ?? 0;
  const before = navigation?.entries().slice(0, current) ?? [];
  const behind = before.findLast((entry) => !isPost(entry));
  // Pressed twice it still leads there, and no further. Another step that comes in between takes its place.
  if (behind && readRoute(behind) === closeLink)
    navigation?.traverseTo(behind.key).committed?.catch(() => {});
  else navigate(closeLink);
}
