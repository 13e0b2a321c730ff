/*
 * Draws lists of accounts, from one row to a whole paged feed. The feed template settles on a
 * failure, skeletons, an empty message or real rows; the rows are then grouped, wrapped by
 * drawWhenNear and passed to pagedListTemplate together with a closing line. Options meant for
 * rows travel through the feed untouched, and there clickAction decides whether a row is a link, a
 * button or a plain box. No state is kept here: follow clicks go to profileInteractionHandler, and
 * loading more is left to onLoadMore.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import "../controls/container-link.ts";
import { doHideAuthorOnUnauthenticated, formatHandle, getDisplayName } from "../../core/dataHelpers.ts";
import { linkToProfile } from "../../core/navigation.ts";
import { batch, classnames } from "../../core/utils.ts";
import type { Profile } from "../../core/wire.ts";
import type { PostPlugins, ProfileActions } from "../drawing/collaborators.ts";
import { drawEach } from "../drawing/drawEach.ts";
import { drawWhenNear, GROUP_SIZE } from "../drawing/drawWhenNear.ts";
import { endMessageTemplate, listEndTemplate, type NextPage, pagedListTemplate } from "../lists/pagedList.ts";
import {
  authorBadgesTemplate,
  automatedAccountBadgeTemplate,
  verificationBadgeTemplate,
} from "../posts/badges.ts";
import { richTextTemplate } from "../text/richText.ts";
import { avatarTemplate } from "./avatar.ts";
import { followButtonTemplate, followsYouTemplate, isBlockingOrBlocked } from "./followButton.ts";

/** "link" opens the profile; a function makes the row a button that hands over its account. */
export type ProfileClickAction = "link" | "none" | ((profile: Profile) => unknown);

/**
 * These options are shared by a single row and by the feed, which collects them with a rest
 * pattern and spreads them into each row. An option added here therefore reaches the rows without
 * further wiring.
 */
interface ProfileRowOptions {
  isAuthenticated?: boolean | undefined;
  currentUserDid?: string | null | undefined;
  profileInteractionHandler?: ProfileActions | null | undefined;
  pluginService?: PostPlugins | null | undefined;
  /** Left out: a follow button; null: nothing. */
  rightItemTemplate?: ((profile: Profile) => unknown) | null | undefined;
  /**
   * Counts as "link" when left out.
   */
  clickAction?: ProfileClickAction | undefined;
  compact?: boolean | undefined;
}

export interface ProfileFeedOptions extends ProfileRowOptions {
  /** Absent while the first page loads. */
  profiles?: readonly Profile[] | null | undefined;
  hasMore?: NextPage;
  onLoadMore?: (() => unknown) | null | undefined;
  emptyMessage?: string | null | undefined;
  skeletonCount?: number | undefined;
  showEndMessage?: boolean | undefined;
  /**
   * Holds DIDs, not handles; a row is disabled when its account's did is in the list.
   */
  disabledProfiles?: readonly string[] | null | undefined;
  /** What went wrong with the next page, or with the first one. */
  failure?: unknown;
}

function rowFollowButtonTemplate(
  actor: Profile,
  { isAuthenticated, currentUserDid, profileInteractionHandler }: ProfileRowOptions,
): unknown {
  // No button for signed-out readers, for the reader's own row, or when either side blocks the
  // other.
  if (!isAuthenticated || actor.did === currentUserDid || isBlockingOrBlocked(actor)) return nothing;
  return followButtonTemplate({
    profile: actor,
    onClick: (_event, doFollow) => {
      // The button is drawn even without a handler, in which case a click leaves only a warning in
      // the console.
      if (profileInteractionHandler) profileInteractionHandler.handleFollow(actor, doFollow);
      else console.warn("No profileInteractionHandler provided for follow button");
    },
  });
}

/**
 * The name is a link of its own only when the row is one. In a button row or a plain row it is a
 * span, because a link inside a button is invalid HTML.
 */
function rowNameTemplate(actor: Profile, clickAction: ProfileClickAction): TemplateResult {
  const name = getDisplayName(actor);
  // A button can't hold another one, so there the badge is only seen.
  const isButton = typeof clickAction === "function";
  return html`<div class="profile-row-name">
    ${
      clickAction === "link"
        ? html`<a dir="auto" href=${linkToProfile(actor)} data-hover-did=${actor.did}>${name}</a>`
        : html`<span dir="auto">${name}</span>`
    }
    ${verificationBadgeTemplate({ profile: actor })}<span class="profile-row-badge" ?inert=${isButton}
      >${automatedAccountBadgeTemplate({ profile: actor })}</span
    >
  </div>`;
}

function rowDetailsTemplate(
  actor: Profile,
  { isAuthenticated, currentUserDid, pluginService }: ProfileRowOptions,
): unknown {
  // The reader's own row shows no labels. The empty list still lets the badges be drawn when there
  // is a plugin service, so plugin badges can appear there.
  const badgeLabels = actor.did === currentUserDid ? [] : actor.badgeLabels;
  // Some accounts ask to be hidden from signed-out readers. Their row stays in the list, but its
  // description is withheld.
  const isForMembers = !isAuthenticated && doHideAuthorOnUnauthenticated(actor);
  // Trimming turns a description of nothing but spaces into an empty string, which is falsy, so no
  // empty box is drawn for it.
  const description = isForMembers ? "" : actor.description?.trim();
  return html`<div class="profile-row-details">
    ${followsYouTemplate({ profile: actor })}
    ${
      badgeLabels?.length || pluginService
        ? authorBadgesTemplate({ badgeLabels, did: actor.did, pluginService })
        : nothing
    }
    ${description ? html`<div class="profile-row-description">${richTextTemplate({ text: description })}</div>` : nothing}
  </div>`;
}

/** One account. */
export function profileListItemTemplate({
  actor,
  isDisabled = false,
  ...options
}: ProfileRowOptions & { actor: Profile; isDisabled?: boolean }): TemplateResult {
  // No default is given for rightItemTemplate, because undefined and null mean different things
  // below.
  const { clickAction = "link", compact = false, rightItemTemplate } = options;
  // Undefined brings the follow button. Null, or a function that returns null or undefined, ends
  // up as nothing and leaves the right side empty.
  const rightItem =
    rightItemTemplate === undefined
      ? rowFollowButtonTemplate(actor, options)
      : (rightItemTemplate?.(actor) ?? nothing);
  // The avatar links to the profile only in a link row; otherwise it gets "none", so that a click
  // on it belongs to the row.
  const content = html`<div class="profile-row-main">
      ${avatarTemplate({ author: actor, clickAction: clickAction === "link" ? "link" : "none", lazyLoad: true })}
      <div class="profile-row-names">
        ${rowNameTemplate(actor, clickAction)}
        <div class="profile-row-handle">${formatHandle(actor)}</div>
      </div>
      <div class="profile-row-right">${rightItem}</div>
    </div>
    ${compact ? nothing : rowDetailsTemplate(actor, options)}`;
  const className = classnames("profile-row", { compact, disabled: isDisabled });
  // The whole row becomes one button that hands its account to the function. This case has to
  // return first, as the code below it deals with the two string values alone.
  if (typeof clickAction === "function") {
    return html`<button type="button" class=${className} ?disabled=${isDisabled} @click=${() => clickAction(actor)}>
      ${content}
    </button>`;
  }
  // A custom element is used for the link row because its content holds links and buttons, which a
  // plain anchor may not contain.
  return clickAction === "none"
    ? html`<div class=${className}>${content}</div>`
    : html`<container-link class=${className} href=${linkToProfile(actor)}>${content}</container-link>`;
}

export function profileListItemSkeletonTemplate({
  compact = false,
}: {
  compact?: boolean | undefined;
} = {}): TemplateResult {
  // One template value serves both places below. That works because lit-html makes separate DOM
  // nodes for each place a template is rendered in.
  const lines = html`<div class="skeleton skeleton-line"></div><div class="skeleton skeleton-line short"></div>`;
  return html`<div class=${classnames("profile-row profile-row-skeleton", { compact })} aria-hidden="true">
    <div class="profile-row-main">
      <div class="skeleton skeleton-avatar"></div>
      <div class="profile-row-names">${lines}</div>
    </div>
    ${compact ? nothing : html`<div class="profile-row-details">${lines}</div>`}
  </div>`;
}

/** Any list of accounts. */
export function profileFeedTemplate({
  profiles,
  hasMore = false,
  onLoadMore,
  emptyMessage = null,
  skeletonCount = 10,
  showEndMessage = false,
  disabledProfiles = null,
  failure,
  ...rowOptions
}: ProfileFeedOptions): TemplateResult {
  const { compact = false, pluginService } = rowOptions;
  // Compact rows leave out the details where plugin badges live, so only full rows need the
  // service. The warning is repeated at each render and stops nothing.
  if (!compact && !pluginService) {
    console.warn(
      "profileFeedTemplate: non-compact feed rendered without a pluginService — plugin author badges won't render",
    );
  }
  // Has to come before the skeletons, or a first page that failed would look as if it were loading
  // forever.
  if (!profiles && failure) return html`<div class="profile-list">${failure}</div>`;
  if (!profiles) {
    const skeletons = Array.from({ length: skeletonCount }, () =>
      profileListItemSkeletonTemplate({ compact }),
    );
    return html`<div class="profile-list" aria-busy="true">${skeletons}</div>`;
  }
  // An empty page is not the end while more can be loaded: with 0 profiles, hasMore and onLoadMore
  // set, the code goes on to the paged list so that the next page can still be asked for.
  // Otherwise the failure, if there is one, takes the place of the empty message.
  if (profiles.length === 0 && !(hasMore && onLoadMore)) {
    return html`<div class="profile-list">${failure ?? endMessageTemplate(emptyMessage ?? "No profiles to show.")}</div>`;
  }
  // When disabledProfiles is absent, includes is skipped and isDisabled is undefined, which the
  // row's default turns into false.
  const rows = drawEach(profiles, (actor) =>
    profileListItemTemplate({ ...rowOptions, actor, isDisabled: disabledProfiles?.includes(actor.did) }),
  );
  // Each group gets a div and each row another one inside it, so a row's wrapper is in the page
  // whatever drawWhenNear decides to do with its content.
  const groups = batch(rows, GROUP_SIZE).map(
    (group) => html`<div>${group.map((row) => html`<div>${drawWhenNear(row)}</div>`)}</div>`,
  );
  const lastMessage = showEndMessage ? endMessageTemplate("End of feed") : nothing;
  // A failure is shown even if hasMore is false. With no failure and no further page, the list
  // closes with "End of feed" if showEndMessage is set, and with nothing if it is not.
  const end = hasMore || failure ? listEndTemplate(failure) : lastMessage;
  return html`<div class="profile-list">
    ${pagedListTemplate({ rowCount: profiles.length, hasMore, onLoadMore, content: html`${groups}${end}` })}
  </div>`;
}
