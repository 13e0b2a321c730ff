/*
 * Builds the top of a profile: banner, picture, buttons, name, handle and description. One options
 * object goes from the card to the parts that choose buttons and text, and on to the context menu.
 * Each part decides for itself what to leave out, by whether the account is the reader's own, a
 * labeler or blocked. Nothing is stored here: clicks go to the callbacks in the options, and the
 * card changes when its caller draws it again.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { IdentityResolver } from "../../network/atproto.ts";
import "../text/detected-rich-text.ts";
import "../media/lightbox-image-group.ts";
import { cdnImageUrl, formatHandle, getDisplayName } from "../../core/dataHelpers.ts";
import { chatIconTemplate, notificationsIconTemplate } from "../../core/icons.ts";
import { classnames } from "../../core/utils.ts";
import type { ConvoAvailability, LabelerView, Profile } from "../../core/wire.ts";
import { SignInModal } from "../modals/signInModal.ts";
import {
  authorBadgesTemplate,
  automatedAccountBadgeTemplate,
  verificationBadgeTemplate,
} from "../posts/badges.ts";
import { avatarTemplate } from "./avatar.ts";
import { followButtonTemplate, followsYouTemplate } from "./followButton.ts";
import { knownFollowersSummaryTemplate } from "./knownFollowers.ts";
import { openProfileContextMenu, type ProfileMenuOptions } from "./profileContextMenu.ts";
import { profileStatsTemplate } from "./profileStats.ts";

/**
 * The handlers are optional and called with ?., so a button without one is still drawn but does
 * nothing when pressed. Members that the templates read but that are not listed here, such as
 * profile and onClickBlock, come from ProfileMenuOptions.
 */
export interface ProfileCardOptions extends ProfileMenuOptions {
  identityResolver: IdentityResolver;
  profileChatStatus?: Pick<ConvoAvailability, "canChat" | "convo"> | null | undefined;
  /** False for the network's default labeler, which nobody can leave. */
  showSubscribeButton?: boolean | undefined;
  labelerInfo?: LabelerView | null | undefined;
  isSubscribed?: boolean | undefined;
  activitySubscription?: { post: boolean } | null | undefined;
  onClickChat?: ((profile: Profile) => unknown) | undefined;
  onClickSubscribe?:
    | ((profile: Profile, doSubscribe: boolean, labelerInfo: LabelerView | null) => unknown)
    | undefined;
  onClickPostNotifications?: ((profile: Profile) => unknown) | undefined;
  onClickEditProfile?: (() => unknown) | undefined;
  isFollowPending?: boolean | undefined;
  isBlockPending?: boolean | undefined;
}

/**
 * Without a banner an empty box takes its place, and only that box carries the labeler class. A
 * banner whose account has a blurLabel is blurred but can still be opened in the lightbox.
 */
function bannerTemplate(profile: Profile, isLabeler: boolean): TemplateResult {
  const { banner, blurLabel } = profile;
  if (!banner)
    return html`<div class=${classnames("profile-banner", { "labeler-banner": isLabeler })}></div>`;
  return html`<div class="profile-banner">
    <lightbox-image-group hide-alt-text="true"
      ><img
        class=${classnames("profile-banner-image", { blurred: blurLabel })}
        src=${cdnImageUrl(banner)}
        alt=${`${getDisplayName(profile)} banner`}
    /></lightbox-image-group>
  </div>`;
}

/** Who is signed out is invited to sign in. */
const whenSignedIn = (isAuthenticated: boolean, act: () => unknown) =>
  isAuthenticated ? act() : void SignInModal.open();

function buttonTemplate(
  label: string,
  onClick: () => unknown,
  { isPrimary = false, disabled = false } = {},
): TemplateResult {
  // The wrapper around onClick drops the event, so callers can pass functions that take no
  // arguments.
  return html`<button
    type="button"
    class=${classnames("rounded-button small-button", { "primary-button": isPrimary })}
    ?disabled=${disabled}
    @click=${() => onClick()}
  >${label}</button>`;
}

/**
 * Picks at most one main button, and the order of the checks is the rule. One's own account comes
 * first, then one's own block, then a block by the other side, then labelers, and following is
 * what remains. Someone who blocks and is blocked thus still gets "Unblock", which would be lost
 * if blockedBy were checked first.
 */
function mainButtonTemplate(options: ProfileCardOptions): TemplateResult | typeof nothing {
  const { profile, isAuthenticated, isSubscribed = false, labelerInfo = null } = options;
  if (options.isCurrentUser) return buttonTemplate("Edit Profile", () => options.onClickEditProfile?.());
  if (profile.viewer?.blocking) {
    return buttonTemplate("Unblock", () => options.onClickBlock?.(profile, false), {
      disabled: options.isBlockPending ?? false,
    });
  }
  if (profile.viewer?.blockedBy) return nothing;
  if (options.isLabeler) {
    if (!options.showSubscribeButton) return nothing;
    // The callback receives the wanted state, not the present one: pressing "Subscribed" passes
    // false. Only the offer to subscribe has the primary look.
    return buttonTemplate(
      isSubscribed ? "Subscribed" : "Subscribe",
      () =>
        whenSignedIn(isAuthenticated, () => options.onClickSubscribe?.(profile, !isSubscribed, labelerInfo)),
      { isPrimary: !isSubscribed },
    );
  }
  return followButtonTemplate({
    profile,
    isPending: options.isFollowPending ?? false,
    // The follow button has already turned the present state into the wanted one, so doFollow is
    // passed on as it is.
    onClick: (_event, doFollow) =>
      whenSignedIn(isAuthenticated, () => options.onClickFollow?.(profile, doFollow)),
  });
}

/**
 * The bell and the chat button appear only for a signed-in reader who follows the account, with no
 * block on either side. Labelers and one's own account have neither.
 */
function contactButtonsTemplate(options: ProfileCardOptions): TemplateResult | typeof nothing {
  const { profile, profileChatStatus, activitySubscription } = options;
  const { viewer } = profile;
  if (options.isCurrentUser || options.isLabeler || !options.isAuthenticated) return nothing;
  if (viewer?.blocking || viewer?.blockedBy || !viewer?.following) return nothing;
  const notifies = activitySubscription?.post === true;
  const notificationsLabel = notifies ? "Manage post notifications" : "Get notified of new posts";
  // An existing conversation keeps the button usable even when canChat is false. While the status
  // is null or undefined the button is shown disabled, so the row does not shift when the answer
  // arrives.
  const canChat = Boolean(profileChatStatus?.canChat || profileChatStatus?.convo);
  return html`<button
      type="button"
      class="icon-button profile-button"
      title=${notificationsLabel}
      aria-label=${notificationsLabel}
      @click=${() => options.onClickPostNotifications?.(profile)}
    >${notificationsIconTemplate({ filled: notifies })}</button>
    <button
      type="button"
      class="icon-button profile-button"
      title="Go to chat"
      aria-label="Go to chat"
      ?disabled=${!canChat}
      @click=${() => options.onClickChat?.(profile)}
    >${chatIconTemplate()}</button>`;
}

/**
 * A block replaces everything below the handle with one notice: counts, description, known
 * followers and badges. One's own block is named first, so with blocks both ways the notice agrees
 * with the "Unblock" button.
 */
function profileDescriptionTemplate(options: ProfileCardOptions): TemplateResult {
  const { profile, identityResolver, isCurrentUser, isLabeler, pluginService } = options;
  const { viewer, badgeLabels, did } = profile;
  if (viewer?.blocking) return html`<p class="profile-notice">You are blocking this user</p>`;
  if (viewer?.blockedBy) return html`<p class="profile-notice">This user is blocking you</p>`;
  // A description of nothing but white space becomes an empty string here and is left out like a
  // missing one.
  const description = profile.description?.trim();
  // Labelers get neither counts nor known followers. One's own profile keeps the counts but drops
  // the known followers, and its badge labels are replaced by an empty list.
  return html`${isLabeler ? nothing : profileStatsTemplate({ profile })}
  ${
    description
      ? html`<detected-rich-text
          class="profile-description"
          .identityResolver=${identityResolver}
          text=${description}
          truncate-urls
        ></detected-rich-text>`
      : nothing
  }
  ${isLabeler || isCurrentUser ? nothing : knownFollowersSummaryTemplate({ profile })}
  ${authorBadgesTemplate({ badgeLabels: isCurrentUser ? [] : badgeLabels, did, pluginService })}`;
}

/** The top of a profile. */
export function profileCardTemplate(options: ProfileCardOptions): TemplateResult {
  // A missing isLabeler counts as false for the banner; the other parts read it from options,
  // where undefined has the same effect. Banner, picture, name and handle are drawn whatever the
  // block state, as is the "..." button, so the menu stays within reach on a blocked account.
  const { profile, isLabeler = false } = options;
  return html`<div class="profile-card">
    ${bannerTemplate(profile, isLabeler)}
    <div class="profile-card-body">
      <div class="profile-top-row">
        <div class="profile-avatar">${avatarTemplate({ author: profile, clickAction: "lightbox" })}</div>
        <div class="profile-buttons">
          ${contactButtonsTemplate(options)} ${mainButtonTemplate(options)}
          <button
            type="button"
            class="icon-button profile-button profile-more-button"
            aria-label="More options"
            aria-haspopup="menu"
            @click=${(event: Event) => openProfileContextMenu(event, options)}
          >...</button>
        </div>
      </div>
      <h1 class="profile-name">
        <span dir="auto">${getDisplayName(profile)}</span>${verificationBadgeTemplate({ profile })}${automatedAccountBadgeTemplate({ profile })}
      </h1>
      <div class="profile-handle">${followsYouTemplate({ profile })} <span>${formatHandle(profile)}</span></div>
      ${profileDescriptionTemplate(options)}
    </div>
  </div>`;
}
