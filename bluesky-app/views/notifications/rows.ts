/*
 * Turns one group of notifications into a row. The group's type is looked up in a table of drawing
 * functions: kinds in which people did something to the account are small descriptions handed to
 * one shared template, while replies, mentions and quotes are drawn as the post itself. Apart from
 * those post rows, the known kinds end in rowTemplate, which adds the icon, the unread mark and
 * the link. Author, time and read state come from the group's first notification, so a group must
 * hold at least one.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import "../../ui/controls/container-link.ts";
import { getDisplayName, isEmptyPost, parseUri } from "../../core/dataHelpers.ts";
import {
  contactsIconTemplate,
  heartIconTemplate,
  notificationsIconTemplate,
  repostIconTemplate,
  userIconTemplate,
  userPlusIconTemplate,
  verifiedCheckIconTemplate,
} from "../../core/icons.ts";
import { getPermalinkOrigin, linkToPost, linkToProfile, linkToProfileByDid } from "../../core/navigation.ts";
import { classnames, displayRelativeTime, formatFullTimestamp } from "../../core/utils.ts";
import type { Post, Profile } from "../../core/wire.ts";
import type { HydratedNotification } from "../../dataLayer/derived.ts";
import type { ProfileActions } from "../../ui/drawing/collaborators.ts";
import { avatarTemplate } from "../../ui/people/avatar.ts";
import { automatedAccountBadgeTemplate, verificationBadgeTemplate } from "../../ui/posts/badges.ts";
import { isOwnPost, type PostSurroundings, smallPostTemplate } from "../../ui/posts/postCard.ts";
import type { NotificationGroup } from "./grouping.ts";
import { postPreviewTemplate } from "./postPreview.ts";
import { profileListModal } from "./profileListModal.ts";

/**
 * Authors beyond this number are summed up as a count beside the avatars.
 */
const MAX_AVATARS = 5;

/**
 * Extends what a post card needs with what the sheet of people needs, since one options object
 * serves both sorts of row.
 */
export interface RowOptions extends PostSurroundings {
  profileInteractionHandler: ProfileActions;
  /** Gives an account as it is known by now. */
  hydrateListed: (profile: Profile) => Profile;
}

/**
 * What sets one kind of people row apart from another; groupedRowTemplate supplies everything they
 * share.
 */
interface GroupedRow {
  /**
   * A function, so the icon is made when a row is drawn and not while the table is being built.
   */
  icon: () => TemplateResult;
  /** Sets the icon's colour. */
  look: string;
  /** What the people did, after their names. */
  sentence: (memberCount: number) => string;
  /**
   * Heads the sheet that opens from the count of others, where the sentence's own wording would
   * lack its subject.
   */
  sheetTitle: string;
  /** Where the row leads; without it the row opens nothing. */
  getHref?: (group: NotificationGroup) => string | null;
  /**
   * Shows the first notification's subject below the sentence.
   */
  hasPreview?: boolean;
}

const filledHeart = () => heartIconTemplate({ filled: true });
const filledUserPlus = () => userPlusIconTemplate({ filled: true });

/**
 * Gives null for a missing post and for one that isEmptyPost picks out, and the row is then drawn
 * without a link.
 */
const getPostHref = (post: Post | null | undefined) => (post && !isEmptyPost(post) ? linkToPost(post) : null);
/**
 * The first notification's subject stands for the whole group here.
 */
const getSubjectPostHref = ({ notifications: [first] }: NotificationGroup) => getPostHref(first.subject);
/** The record's key stands below the address that its owner's records of that kind have. */
const getSubjectRecordHref =
  (getFolder: (ownerDid: string) => string) =>
  ({ subject }: NotificationGroup) => {
    // A subject can also be an object, as subscribedPostTemplate expects; only a string can be
    // taken apart as an address.
    if (typeof subject !== "string") return null;
    const { repo = "", rkey = "" } = parseUri(subject);
    // Encoded so that a slash or question mark in the key can't change the path. For a custom feed
    // with the key cats, the link ends in /feed/cats.
    return `${getFolder(repo)}/${encodeURIComponent(rkey)}`;
  };

type Row = (group: NotificationGroup, options: RowOptions) => unknown;
/**
 * Binds a description to the shared template, so the table's entries all take the same two
 * arguments.
 */
const people =
  (row: GroupedRow): Row =>
  (group, options) =>
    groupedRowTemplate(group, row, options);

/**
 * Spread into the kinds whose subject is a post: the row leads to that post and previews it.
 */
const onPost = { getHref: getSubjectPostHref, hasPreview: true };
const liked = { icon: filledHeart, look: "like" };
const reposted = { icon: repostIconTemplate, look: "repost" };
/**
 * Without getHref the row as a whole is no link; the name inside it still leads to the profile.
 */
const followed = { icon: filledUserPlus, look: "follow", sheetTitle: "Followed you" };

/** By the group's type. What a kind counts and asks for stands with the data helpers. */
const ROWS: Readonly<Record<string, Row>> = {
  follow: people({ ...followed, sentence: () => "followed you" }),
  "follow-back": people({ ...followed, sentence: () => "followed you back" }),
  like: people({ ...liked, ...onPost, sentence: () => "liked your post", sheetTitle: "Liked your post" }),
  "like-via-repost": people({
    ...liked,
    ...onPost,
    sentence: () => "liked your repost",
    sheetTitle: "Liked your repost",
  }),
  repost: people({
    ...reposted,
    ...onPost,
    sentence: () => "reposted your post",
    sheetTitle: "Reposted your post",
  }),
  "repost-via-repost": people({
    ...reposted,
    ...onPost,
    sentence: () => "reposted your repost",
    sheetTitle: "Reposted your repost",
  }),
  "feedgen-like": people({
    ...liked,
    sentence: () => "liked your custom feed",
    sheetTitle: "Liked your custom feed",
    getHref: getSubjectRecordHref((did) => `${linkToProfileByDid(did)}/feed`),
  }),
  "starterpack-joined": people({
    icon: () => userIconTemplate({ filled: true }),
    look: "follow",
    sentence: () => "signed up with your starter pack",
    sheetTitle: "Joined via your starter pack",
    getHref: getSubjectRecordHref((did) => `${getPermalinkOrigin()}/starter-pack/${did}`),
  }),
  verified: people({
    icon: verifiedCheckIconTemplate,
    look: "follow",
    sentence: () => "verified you",
    sheetTitle: "Verified you",
  }),
  unverified: people({
    icon: verifiedCheckIconTemplate,
    look: "removed",
    // The one sentence that depends on the number of people: one gives "removed their
    // verification", three give "removed their verifications".
    sentence: (count) => `removed their ${count > 1 ? "verifications" : "verification"} from your account`,
    sheetTitle: "Removed verification",
  }),
  reply: postRowTemplate,
  mention: postRowTemplate,
  quote: postRowTemplate,
  "subscribed-post": subscribedPostTemplate,
  "contact-match": contactMatchTemplate,
};

function nameTemplate(profile: Profile): TemplateResult {
  // The bdi element isolates the name, so one written from right to left doesn't reorder the words
  // around it. The tags break in odd places to keep stray spaces out of the link.
  return html`<a class="notification-name" href=${linkToProfile(profile)} data-hover-did=${profile.did}
      ><bdi>${getDisplayName(profile)}</bdi></a
    >${verificationBadgeTemplate({ profile })}${automatedAccountBadgeTemplate({ profile })}`;
}

function timeTemplate({ indexedAt }: HydratedNotification): TemplateResult {
  return html`<time class="post-time" datetime=${indexedAt} title=${formatFullTimestamp(indexedAt)}
    >· ${displayRelativeTime(indexedAt)}</time
  >`;
}

function avatarsTemplate(notifications: readonly HydratedNotification[]): TemplateResult {
  // Eight notifications leave 3, drawn as +3. Five leave 0 and two leave -3, and neither draws a
  // count.
  const moreCount = notifications.length - MAX_AVATARS;
  return html`<div class="notification-avatars">
    ${notifications.slice(0, MAX_AVATARS).map(({ author }) => avatarTemplate({ author, lazyLoad: true }))}
    ${moreCount > 0 ? html`<span class="notification-more-avatars">+${moreCount}</span>` : nothing}
  </div>`;
}

function othersTemplate(group: NotificationGroup, sheetTitle: string, options: RowOptions): unknown {
  // The first author is already named in the sentence, so eight notifications read "7 others" and
  // two read "1 other".
  const otherCount = group.notifications.length - 1;
  if (otherCount === 0) return nothing;
  const {
    isAuthenticated = false,
    currentUserDid,
    profileInteractionHandler,
    pluginService,
    hydrateListed,
  } = options;
  const showEverybody = (event: Event) => {
    // The button can sit inside a container-link, and without this the press would travel on up to
    // it.
    event.stopPropagation();
    // Takes in the first author as well, so the sheet lists one person more than the button
    // counts.
    const profiles = group.notifications.map(({ author }) => author);
    void profileListModal(profiles, {
      title: sheetTitle,
      getLatest: hydrateListed,
      isAuthenticated,
      currentUserDid,
      profileInteractionHandler,
      pluginService,
    });
  };
  return html` and
    <button type="button" class="notification-others" @click=${showEverybody}
      >${otherCount} ${otherCount === 1 ? "other" : "others"}</button
    >`;
}

/**
 * The frame around a row: icon at the side, then the unread mark and whatever the caller passes as
 * children.
 */
function rowTemplate({
  notification,
  icon,
  look,
  href,
  children,
}: {
  notification: HydratedNotification;
  icon: TemplateResult;
  look: string;
  href: string | null | undefined;
  children: unknown;
}): TemplateResult {
  // Compared with false itself, so a notification that carries no read state isn't shown as
  // unread.
  const className = classnames("notification", { unread: notification.isRead === false });
  // The icon is hidden from screen readers, since the text beside it tells what happened.
  const content = html`<div class=${`notification-icon notification-icon-${look}`} aria-hidden="true">${icon}</div>
    <div class="notification-content">${unreadMarkTemplate(notification)}${children}</div>`;
  // Null, undefined and an empty string all give a plain block with the same classes and content.
  return href
    ? html`<container-link class=${className} href=${href}>${content}</container-link>`
    : html`<div class=${className}>${content}</div>`;
}

/**
 * Says in words what the unread class can only show by its looks.
 */
const unreadMarkTemplate = ({ isRead }: HydratedNotification) =>
  isRead === false ? html`<span class="visually-hidden">Unread</span>` : nothing;

/**
 * Draws several people doing the same thing as one row: the first is named, the rest are counted,
 * and the time is that of the first.
 */
function groupedRowTemplate(group: NotificationGroup, row: GroupedRow, options: RowOptions): TemplateResult {
  const { notifications } = group;
  const [first] = notifications;
  return rowTemplate({
    notification: first,
    icon: row.icon(),
    look: row.look,
    href: row.getHref?.(group),
    children: html`${avatarsTemplate(notifications)}
      <p>
        ${nameTemplate(first.author)}${othersTemplate(group, row.sheetTitle, options)}
        ${row.sentence(notifications.length)} ${timeTemplate(first)}
      </p>
      ${row.hasPreview ? postPreviewTemplate(first.subject) : nothing}`,
  });
}

/**
 * Has to stay a function declaration, like the other templates that the table names directly: the
 * table is built before this point is reached, and a const would not be set yet.
 */
function subscribedPostTemplate({ subject, notifications: [first] }: NotificationGroup): TemplateResult {
  // A null subject counts as an object too and passes through as null, while a string or undefined
  // is turned into null.
  const post = typeof subject === "object" ? subject : null;
  // Falls back on the notification's own author when the post can't tell who wrote it.
  const author = post && !isEmptyPost(post) ? post.author : first.author;
  return rowTemplate({
    notification: first,
    icon: notificationsIconTemplate({ filled: true }),
    look: "follow",
    href: getPostHref(post),
    children: html`${avatarsTemplate([first])}
      <p>New post from ${nameTemplate(author)} ${timeTemplate(first)}</p>
      ${postPreviewTemplate(post)}`,
  });
}

function contactMatchTemplate({ notifications: [first] }: NotificationGroup): TemplateResult {
  return rowTemplate({
    notification: first,
    icon: contactsIconTemplate(),
    look: "follow",
    href: linkToProfile(first.author),
    children: html`${avatarsTemplate([first])}
      <p>Your contact ${nameTemplate(first.author)} is on Bluesky ${timeTemplate(first)}</p>`,
  });
}

/** Somebody's words: the post itself, with all that can be done with it. */
function postRowTemplate({ notifications: [first] }: NotificationGroup, options: RowOptions): unknown {
  const { post, parentPost } = first;
  // Gives nothing and not null, since notificationTemplate takes null or undefined to mean an
  // unknown kind and would print its message.
  if (!post) return nothing;
  const { currentUser, isAuthenticated = false, postInteractionHandler, pluginService } = options;
  // The parent may be absent, lack an author or be an empty post. In each of these cases the card
  // gets no reply label.
  const replyToAuthor =
    parentPost && "author" in parentPost && !isEmptyPost(parentPost) ? parentPost.author : null;
  return html`<div class=${classnames("notification-post", { unread: first.isRead === false })}>
    ${unreadMarkTemplate(first)}
    ${smallPostTemplate({
      post,
      currentUser,
      isAuthenticated,
      isUserPost: isOwnPost(post, options),
      ignoreContentWarning: true,
      ignoreMuteWarning: true,
      showReplyToLabel: replyToAuthor !== null,
      replyToAuthor,
      postInteractionHandler,
      pluginService,
    })}
  </div>`;
}

export function notificationTemplate(group: NotificationGroup, options: RowOptions): unknown {
  const { type } = group;
  // Asks for an own property, because a type such as "constructor" would otherwise find a function
  // inherited from Object.prototype and call it.
  const row = Object.hasOwn(ROWS, type) ? ROWS[type] : undefined;
  return (
    row?.(group, options) ??
    html`<div class="notification notification-unknown">Unknown notification type: ${type}</div>`
  );
}
