import type { LoadMoreDetail } from "../components/infinite-scroll-container.ts";

const RETRY_AFTER_MS = 10_000;

interface LastRequest {
  cursor: unknown;
  startMs: number;
}
const lastRequests = new WeakMap<EventTarget, LastRequest>();

/**
 * Answers "load-more" of an endless list. A page that could not be loaded is asked for again, but not before ten
 * seconds have passed: a list whose end stays in sight would otherwise ask without a pause.
 */
export function loadMoreHandler(
  cursor: string | null | undefined,
  onLoadMore: (() => Promise<unknown> | unknown) | null | undefined,
): (event: CustomEvent<LoadMoreDetail>) => Promise<void> {
  return async (event) => {
    const container = event.currentTarget;
    if (!cursor || !onLoadMore || !container) return;
    const last = lastRequests.get(container);
    const waitMs = last?.cursor === cursor ? last.startMs + RETRY_AFTER_MS - Date.now() : 0;
    if (waitMs > 0) {
      await new Promise((resolve) => setTimeout(resolve, waitMs));
      // Nobody reads the list any more; should it come back, it asks anew.
      if (container instanceof Node && !container.isConnected) {
        event.detail.resume();
        return;
      }
    }
    lastRequests.set(container, { cursor, startMs: Date.now() });
    try {
      await onLoadMore();
      event.detail.resume();
    } catch (error) {
      console.error("[feed] could not load more", error);
      setTimeout(event.detail.resume, RETRY_AFTER_MS);
    }
  };
}
