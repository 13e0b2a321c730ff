import { scrollLocks } from "../../core/page/scrollLocks.ts";
import { pageEffect } from "../../core/router.ts";
import { untrack } from "../../core/signals.ts";
import type { ConvoView } from "../../core/wire.ts";

interface UnreadList {
  /** By the service, which is asked all the time; the list is loaded only now and then. */
  countUnread: () => number;
  /** Those of the loaded conversations that the service counts when they hold something new. */
  getCounted: () => readonly ConvoView[] | undefined;
  reload: () => unknown;
}

/** Brings a list of conversations up to date when more of them hold something new than it shows. */
export function reloadForUnread(root: HTMLElement, { countUnread, getCounted, reload }: UnreadList): void {
  pageEffect(root, () => {
    const unread = countUnread();
    const listedUnread = untrack(getCounted)?.filter(({ unreadCount }) => unreadCount > 0);
    // Further down the list would end under the reader: only its first page comes anew.
    if (listedUnread && listedUnread.length < unread && scrollLocks.pageOffset < window.innerHeight) reload();
  });
}
