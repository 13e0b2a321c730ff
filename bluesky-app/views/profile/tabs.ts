/*
 * Works out which tabs a profile page offers, from what the profile has and who is reading. The
 * lists of posts come from one table with a condition for each; the tabs for labels, feeds and
 * lists are put around them.
 */
import { isLabelerProfile } from "../../core/dataHelpers.ts";
import type { Profile } from "../../core/wire.ts";
import type { AuthorFeedType } from "../../dataLayer/requests/feedLoaders.ts";
import type { Tab } from "../../ui/controls/tab-bar.ts";

export type ProfileTab = AuthorFeedType | "labeler-settings" | "feeds" | "lists";

export interface ProfileReader {
  isAuthenticated: boolean;
  isOwnProfile: boolean;
}

/**
 * The three names excluded here must match the extra members of ProfileTab: one added only there
 * would pass as a list of posts.
 */
export const isAuthorFeed = (tab: ProfileTab): tab is AuthorFeedType =>
  tab !== "labeler-settings" && tab !== "feeds" && tab !== "lists";

/** The lists of posts that a profile has for this reader. */
export function getAuthorFeeds(
  profile: Pick<Profile, "associated">,
  { isAuthenticated, isOwnProfile }: ProfileReader,
): { feedType: AuthorFeedType; label: string }[] {
  const feeds: { feedType: AuthorFeedType; label: string; isShown: boolean }[] = [
    { feedType: "posts", label: "Posts", isShown: true },
    { feedType: "replies", label: "Replies", isShown: isAuthenticated },
    { feedType: "media", label: "Media", isShown: !isLabelerProfile(profile) },
    { feedType: "likes", label: "Likes", isShown: isOwnProfile },
  ];
  return feeds.filter(({ isShown }) => isShown).map(({ feedType, label }) => ({ feedType, label }));
}

/**
 * A labeler with 2 feeds and no lists, read by a visitor, gets Labels, Posts and Feeds, in that
 * order.
 */
export function getProfileTabs(
  profile: Pick<Profile, "associated">,
  reader: ProfileReader,
): (Tab & { value: ProfileTab })[] {
  // Counts that are absent are taken as 0, which hides the tab.
  const { feedgens = 0, lists = 0 } = profile.associated ?? {};
  return [
    ...(isLabelerProfile(profile) ? [{ value: "labeler-settings" as const, label: "Labels" }] : []),
    ...getAuthorFeeds(profile, reader).map(({ feedType, label }) => ({ value: feedType, label })),
    ...(feedgens > 0 ? [{ value: "feeds" as const, label: "Feeds" }] : []),
    ...(lists > 0 ? [{ value: "lists" as const, label: "Lists" }] : []),
  ];
}
