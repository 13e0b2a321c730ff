import { scrollLocks } from "../../core/page/scrollLocks.ts";
import { bindToPage, pageEffect } from "../../core/router.ts";
import type { ConvoView } from "../../core/wire.ts";

interface UnreadList {
  /** By the service, which is asked all the time; the list is loaded only now and then. */
  countUnread: () => number;
  /** Those of the loaded conversations that the service counts when they hold something new. */
  getCounted: () => readonly ConvoView[] | undefined;
  isLoading: () => boolean;
  reload: () => unknown;
}

/** Further down the list would end under the reader: only its first page comes anew. */
const isNearStart = () => scrollLocks.pageOffset < window.innerHeight;

/** Brings a list of conversations up to date when others write in them, or another device reads them. */
export function reloadForUnread(
  root: HTMLElement,
  { countUnread, getCounted, isLoading, reload }: UnreadList,
): void {
  /** Compared once: the service may also count what the list doesn't hold. At first the list is newer. */
  let comparedCount: number | undefined;
  const compare = () => {
    const count = countUnread();
    comparedCount ??= count;
    if (count === comparedCount || isLoading() || !isNearStart()) return;
    const counted = getCounted();
    if (!counted) return;
    comparedCount = count;
    if (counted.filter(({ unreadCount }) => unreadCount > 0).length !== count) reload();
  };
  pageEffect(root, compare);
  bindToPage(root, window, "scroll", compare);
  // One chat read elsewhere and another one that has news leave the count as it was.
  bindToPage(root, document, "visibilitychange", () => {
    if (document.visibilityState === "visible" && !isLoading() && isNearStart()) reload();
  });
}
