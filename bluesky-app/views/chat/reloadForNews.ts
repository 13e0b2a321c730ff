import { scrollLocks } from "../../core/page/scrollLocks.ts";
import { bindToPage, onPageShow, whileActive } from "../../core/router.ts";
import { Poller } from "../../core/utils.ts";
import type { Api } from "../../network/api.ts";
import { pollWhileOpen } from "../../notifications/notificationService.ts";

const POLL_INTERVAL_MS = 10_000;

interface ConvoList {
  api: Pick<Api, "getChatLogs">;
  isLoading: () => boolean;
  reload: () => unknown;
}

/** Further down the list would end under the reader: only its first page comes anew. */
const isNearStart = () => scrollLocks.pageOffset < window.innerHeight;

/**
 * Brings a list of conversations up to date when others write in them, or another device reads them. The number of unread
 * ones doesn't tell: a second message leaves it as it was.
 */
export function reloadForNews(root: HTMLElement, { api, isLoading, reload }: ConvoList): void {
  /** How far the log was read; undefined while the list is about to be loaded anyway. */
  let cursor: string | undefined;
  let hasNews = false;
  const takeOver = () => {
    if (!hasNews || isLoading() || !isNearStart()) return;
    hasNews = false;
    reload();
  };
  const poller = new Poller(async () => {
    const before = cursor;
    const answer = await api.getChatLogs({ cursor: before });
    if (cursor !== before) return;
    cursor = answer.cursor ?? before;
    // A service may begin with the entry that the cursor names.
    if (before !== undefined && cursor !== before && answer.logs.length > 0) hasNews = true;
    takeOver();
  }, POLL_INTERVAL_MS);
  onPageShow(root, ({ action }) => {
    if (action === "restore") return;
    cursor = undefined;
    hasNews = false;
  });
  whileActive(root, () => pollWhileOpen(poller));
  bindToPage(root, window, "scroll", takeOver);
}
