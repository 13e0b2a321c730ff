import { wait } from "../../core/utils.ts";
import { countFruitlessPages } from "../../dataLayer/requests/collections.ts";
import type { LoadMoreDetail } from "./infinite-scroll-container.ts";

const RETRY_AFTER_MS = 10_000;
/** Single pages without anything are normal; a server may also go on with them for ever. */
const MAX_FRUITLESS_PAGES = 3;
/** Some readers hide nearly all that a feed holds, and what they may see can stand far down. */
const MAX_UNSEEN_PAGES = 10;

interface LastRequest {
  startMs: number;
}
const lastRequests = new WeakMap<EventTarget, LastRequest>();

/**
 * Answers "load-more" of an endless list. A page that could not be loaded is asked for again, but not before ten
 * seconds have passed: a list whose end stays in sight would otherwise ask without a pause. The same holds after a few
 * pages that have brought nothing new, or many of which nothing is shown. The list's attribute `page` has to name the cursor.
 */
export function loadMoreHandler(
  cursor: string | null | undefined,
  onLoadMore: (() => Promise<unknown> | unknown) | null | undefined,
): (event: CustomEvent<LoadMoreDetail>) => Promise<void> {
  return async ({ currentTarget: container, detail }) => {
    if (!cursor || !onLoadMore || !container) return;
    const last = lastRequests.get(container);
    const isHopeless =
      detail.isRepeated ||
      detail.unseenPageCount >= MAX_UNSEEN_PAGES ||
      countFruitlessPages(cursor) >= MAX_FRUITLESS_PAGES;
    const waitMs = last && isHopeless ? last.startMs + RETRY_AFTER_MS - performance.now() : 0;
    if (last && waitMs > 0) {
      await resumeLater(container, last, detail, waitMs);
      return;
    }
    const request = { startMs: performance.now() };
    lastRequests.set(container, request);
    try {
      await onLoadMore();
      detail.resume();
    } catch (error) {
      console.error("[feed] could not load more", error);
      await resumeLater(container, request, detail, RETRY_AFTER_MS);
    }
  };
}

/** The list then asks anew if its end is still in sight, unless it was loaded anew and has asked for more meanwhile. */
async function resumeLater(
  container: EventTarget,
  request: LastRequest,
  { resume }: LoadMoreDetail,
  delayMs: number,
): Promise<void> {
  await wait(delayMs);
  if (lastRequests.get(container) === request) resume();
}
