/*
 * Shows who reposted a post, by way of the shared engagement screen. The store already holds plain
 * profiles under repostedBy, so they go to the list without being unpacked.
 */
import type { ScreenCall } from "../../viewContext.ts";
import { profileListTemplate } from "../shared/profileList.ts";
import { showEngagementScreen } from "./postEngagement.ts";

export function postRepostsView(call: ScreenCall): Promise<void> {
  const { $postReposts } = call.context.dataLayer.derived;
  return showEngagementScreen(call, {
    id: "post-reposts-view",
    title: "Reposted by",
    pageTitle: "Reposted by",
    count: "repostCount",
    words: ["repost", "reposts"],
    loader: "loadPostReposts",
    errorText: "Error loading reposts",
    list: ({ postUri, loadMore, failure }) => {
      const reposts = $postReposts.get(postUri);
      return profileListTemplate(call.context, {
        profiles: reposts?.repostedBy,
        hasMore: reposts?.cursor,
        // With nothing loaded there is no cursor, and null is passed on.
        onLoadMore: () => loadMore(reposts?.cursor ?? null),
        emptyMessage: "No reposts yet.",
        failure,
      });
    },
  });
}
