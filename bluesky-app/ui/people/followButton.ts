/*
 * Draws the follow button and the "Follows you" mark purely from the viewer part of a profile.
 * Nothing is remembered here: a click hands the wanted state to the caller, and the button looks
 * different only once it is drawn again with new data.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { plusIconTemplate } from "../../core/icons.ts";
import { classnames } from "../../core/utils.ts";
import type { Profile } from "../../core/wire.ts";

export const isBlockingOrBlocked = ({ viewer }: Pick<Profile, "viewer">): boolean =>
  Boolean(viewer?.blocking || viewer?.blockedBy);

/** Follows or unfollows; it says how the two accounts stand to each other. */
export function followButtonTemplate({
  profile,
  isPending = false,
  onClick,
}: {
  profile: Pick<Profile, "viewer">;
  isPending?: boolean;
  onClick: (event: Event, doFollow: boolean) => unknown;
}): TemplateResult {
  const isFollowing = Boolean(profile.viewer?.following);
  const offer = profile.viewer?.followedBy ? "Follow back" : "Follow";
  return html`<button
    type="button"
    class=${classnames("rounded-button small-button follow-button", { "primary-button": !isFollowing })}
    ?disabled=${isPending}
    @click=${(event: Event) => onClick(event, !isFollowing)}
  >${isFollowing ? "Following" : html`${plusIconTemplate()}<span>${offer}</span>`}</button>`;
}

/**
 * A block in either direction wins over followedBy, so a viewer with followedBy and blockedBy both
 * set gets no mark.
 */
export function followsYouTemplate({ profile }: { profile: Profile }): TemplateResult | typeof nothing {
  if (!profile.viewer?.followedBy || isBlockingOrBlocked(profile)) return nothing;
  return html`<span class="follows-you">Follows you</span>`;
}
