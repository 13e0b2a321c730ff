import { useInfiniteScroll } from "./useInfiniteScroll.ts";

const loadNothing = async () => false;

/**
 * As much of a list that is known whole as somebody has read: `step` items more each time `restMark`, which stands after
 * them, comes near the view.
 */
export function useStepwiseItems<T>(items: T[], step: number) {
  const { visibleItems, bottomRef } = useInfiniteScroll({ items, showCount: step, onLoadMore: loadNothing });
  return { visibleItems, restMark: visibleItems.length < items.length && <div ref={bottomRef} /> };
}
