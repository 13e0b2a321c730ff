/*
 * Checks which tabs getProfileTabs gives, and in which order, for different readers and accounts.
 */
import { expect, test } from "vitest";
import { getProfileTabs } from "./tabs.ts";

const visitor = { isAuthenticated: false, isOwnProfile: false };
const reader = { isAuthenticated: true, isOwnProfile: false };
const owner = { isAuthenticated: true, isOwnProfile: true };

// Feeds and Lists depend on separate counts: the labeler has one list and no feeds, so only Lists
// appears. Likes are for the owner alone.
test.each([
  ["a visitor", {}, visitor, "Posts Media"],
  ["a reader", {}, reader, "Posts Replies Media"],
  ["the owner", { feedgens: 1, lists: 2 }, owner, "Posts Replies Media Likes Feeds Lists"],
  ["a reader of a labeler", { labeler: true, lists: 1 }, reader, "Labels Posts Replies Lists"],
])("%s sees the tabs that hold something to read", (_who, associated, who, expected) => {
  const tabs = getProfileTabs({ associated }, who);
  expect(tabs.map(({ label }) => label).join(" ")).toBe(expected);
});
