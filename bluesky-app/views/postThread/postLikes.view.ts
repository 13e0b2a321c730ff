/*
 * Shows who liked a post, by way of the shared engagement screen. The list is read from the store
 * at each drawing, and is undefined until likes are there.
 */
import type { ScreenCall } from "../../viewContext.ts";
import { profileListTemplate } from "../shared/profileList.ts";
import { showEngagementScreen } from "./postEngagement.ts";

export function postLikesView(call: ScreenCall): Promise<void> {
  const { $postLikes } = call.context.dataLayer.derived;
  return showEngagementScreen(call, {
    id: "post-likes-view",
    title: "Liked by",
    pageTitle: "Liked by",
    count: "likeCount",
    words: ["like", "likes"],
    loader: "loadPostLikes",
    errorText: "Error loading likes",
    list: ({ postUri, loadMore, failure }) => {
      const likes = $postLikes.get(postUri);
      return profileListTemplate(call.context, {
        profiles: likes?.likes.map(({ actor }) => actor),
        hasMore: likes?.cursor,
        // The cursor is that of the likes just drawn, so the next page follows on from them.
        onLoadMore: () => loadMore(likes?.cursor ?? null),
        emptyMessage: "No likes yet.",
        failure,
      });
    },
  });
}
