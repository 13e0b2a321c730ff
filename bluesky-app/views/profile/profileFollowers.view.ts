/*
 * Describes the list of an account's followers to the shared showFollowerList, which gets the
 * texts, the name of the request and a way to read the stored page.
 */
import { formatHandle } from "../../core/dataHelpers.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { showFollowerList } from "./followerList.ts";

export function profileFollowersView(call: ScreenCall): Promise<void> {
  const { $profileFollowers } = call.context.dataLayer.derived;
  return showFollowerList(call, {
    id: "profile-followers-view",
    pageTitle: (profile) => (profile ? `Followers of ${formatHandle(profile)}` : "Followers"),
    subtitle: (profile) => {
      const count = profile?.followersCount ?? 0;
      // 1 gives "1 follower" and 2 gives "2 followers"; zero or an unknown count gives no
      // subtitle.
      return count > 0 ? `${count.toLocaleString()} ${count === 1 ? "follower" : "followers"}` : null;
    },
    loader: "loadProfileFollowers",
    errorText: "Error loading followers",
    emptyMessage: () => "No followers yet.",
    getPage: (did) => {
      const page = $profileFollowers.get(did);
      // A page that is not stored is passed on as it is.
      return page && { profiles: page.followers, cursor: page.cursor };
    },
  });
}
