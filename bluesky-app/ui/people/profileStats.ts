/*
 * Draws the follower, following and post counts of an account, the first two as links to the
 * matching lists.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { linkToProfileFollowers, linkToProfileFollowing } from "../../core/navigation.ts";
import { formatLargeNumber } from "../../core/utils.ts";
import type { Profile } from "../../core/wire.ts";

/**
 * An unknown count leaves the number blank while the word beside it stays. Zero is a known count
 * and is formatted like the others, which is why the test is for undefined and not for falsiness.
 */
const countTemplate = (count: number | undefined) =>
  html`<strong>${count === undefined ? "" : formatLargeNumber(count)}</strong>`;

/** How many people follow an account and are followed by it, and how much it has posted. */
export function profileStatsTemplate({
  profile,
  showPosts = true,
}: {
  profile: Profile;
  showPosts?: boolean;
}): TemplateResult {
  return html`<div class="profile-stats">
    <a href=${linkToProfileFollowers(profile)}>${countTemplate(profile.followersCount)} followers</a>
    <a href=${linkToProfileFollowing(profile)}>${countTemplate(profile.followsCount)} following</a>
    ${showPosts ? html`<span>${countTemplate(profile.postsCount)} posts</span>` : nothing}
  </div>`;
}
