import type { LoadMoreDetail } from "../../components/infinite-scroll-container.ts";

/** For lists that a failure replaces by its message, so that nothing is asked for again and again. */
export const loadMoreWith =
  (load: () => Promise<unknown>) =>
  async ({ detail }: CustomEvent<LoadMoreDetail>): Promise<void> => {
    try {
      await load();
    } catch (error) {
      console.error("[chat] could not load more", error);
    }
    detail.resume();
  };
