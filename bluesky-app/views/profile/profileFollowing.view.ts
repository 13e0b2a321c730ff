/*
 * Sets up the shared follower list for the accounts that someone follows, taking the count from
 * the profile and the rows from the stored follows.
 */
import { formatHandle } from "../../core/dataHelpers.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { showFollowerList } from "./followerList.ts";

export function profileFollowingView(call: ScreenCall): Promise<void> {
  const { $profileFollows } = call.context.dataLayer.derived;
  return showFollowerList(call, {
    id: "profile-following-view",
    pageTitle: (profile) => (profile ? `Following ${formatHandle(profile)}` : "Following"),
    subtitle: (profile) => {
      const count = profile?.followsCount ?? 0;
      // The wording fits one and many alike, so no singular is needed. Zero or an unknown count
      // gives null.
      return count > 0 ? `${count.toLocaleString()} following` : null;
    },
    loader: "loadProfileFollows",
    errorText: "Error loading following",
    emptyMessage: () => "Not following anyone yet.",
    getPage: (did) => {
      const page = $profileFollows.get(did);
      // Renames follows to the profiles field that the shared list reads.
      return page && { profiles: page.follows, cursor: page.cursor };
    },
  });
}
