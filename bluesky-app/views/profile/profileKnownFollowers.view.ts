/*
 * Sets up the shared follower list for those followers of an account whom the reader follows too.
 */
import { formatHandle } from "../../core/dataHelpers.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { showFollowerList } from "./followerList.ts";

export function profileKnownFollowersView(call: ScreenCall): Promise<void> {
  const { $knownFollowers } = call.context.dataLayer.derived;
  return showFollowerList(call, {
    id: "profile-known-followers-view",
    pageTitle: () => "Followers you know",
    // A fixed text, as no count is read from the profile here.
    subtitle: () => "Followers you know",
    loader: "loadKnownFollowers",
    errorText: "Error loading followers you know",
    // The profile may still be missing, and then "this user" takes the place of the handle.
    emptyMessage: (profile) =>
      `You don't follow anyone who follows ${profile ? formatHandle(profile) : "this user"}.`,
    getPage: (did) => {
      const page = $knownFollowers.get(did);
      return page && { profiles: page.followers, cursor: page.cursor };
    },
  });
}
