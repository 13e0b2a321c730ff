/**
 * What the user has just done and the server has not confirmed yet. Every patch describes a state to reach:
 * applied to an object that already shows the change, it changes nothing.
 */

import { isEmptyPost, pinPostInFeed, unpinPostInFeed } from "../core/dataHelpers.ts";
import type {
  ChatMessage,
  ConvoView,
  FeedViewPost,
  LabelerView,
  PagedCollection,
  Post,
  PostView,
  PostViewerState,
  Profile,
  ReactionView,
} from "../core/wire.ts";
import type { Preferences } from "./preferences.ts";

/**
 * The body doesn't name its post: the target is the key under which the patch is stored.
 */
export type PostPatch = {
  type:
    | "createRepost"
    | "deleteRepost"
    | "addLike"
    | "removeLike"
    | "addBookmark"
    | "removeBookmark"
    | "hidePost";
};
export type ActivitySubscription = NonNullable<NonNullable<Profile["viewer"]>["activitySubscription"]>;
/**
 * Relations need just a type, since applyProfilePatch knows the value to set; the notification
 * subscription has to bring its own.
 */
export type ProfilePatch =
  | {
      type:
        | "followProfile"
        | "unfollowProfile"
        | "muteProfile"
        | "unmuteProfile"
        | "blockProfile"
        | "unblockProfile";
    }
  | { type: "updatePostNotificationSubscription"; activitySubscription: ActivitySubscription };
/**
 * Sender and value together identify a reaction, so a removal carries both.
 */
export type MessagePatch =
  | { type: "addReaction"; reaction: ReactionView }
  | { type: "removeReaction"; currentUserDid: string; value: string };
export type ConvoPatch = { type: "setConvoMuted"; muted: boolean };
export type PreferencePatch =
  | { type: "pinFeed"; feedUri: string; entryType: "feed" | "list" }
  | { type: "unpinFeed"; feedUri: string }
  | { type: "subscribeLabeler"; did: string; labelerInfo: LabelerView }
  | { type: "unsubscribeLabeler"; did: string }
  | { type: "setContentLabelPref"; label: string; visibility: string; labelerDid: string | null }
  | { type: "removeRecentSearch"; q: string }
  | { type: "removeRecentSearchProfile"; did: string };
export type CurrentUserPatch =
  { type: "setPinnedPost"; pinnedPost: NonNullable<Profile["pinnedPost"]> } | { type: "clearPinnedPost" };
export type AuthorFeedPatch = { type: "pinPost" | "unpinPost"; post: PostView };
export type AuthorFeed = PagedCollection<"feed", FeedViewPost>;

/** A patch body that no rule here knows: a fault of this client, not of the user's data. */
export class UnknownPatchTypeError extends Error {
  /**
   * In a default branch TypeScript has narrowed the patch to never, which still fits this
   * parameter; at run time the object has the type that the message quotes.
   */
  constructor(patch: { type: string }) {
    super(`Unknown patch type: ${patch.type}`);
    this.name = "UnknownPatchTypeError";
  }
}

/** Stand where the server will put the URI of the record; readers only test whether there is a value. */
const FAKE_URIS = {
  like: "fake like",
  repost: "fake repost",
  following: "fake following",
  blocking: "fake blocking",
} as const;

/** The relation was only announced by a patch; the server knows no record under this value. */
export function isFakeUri(value: unknown): boolean {
  return Object.values<unknown>(FAKE_URIS).includes(value);
}

/** A count changes only on a view that carries it. */
export function changeCount<Name extends string>(
  view: { [K in Name]?: number },
  name: Name,
  by: number,
): { [K in Name]?: number } {
  const count = view[name];
  // Spreading the empty object adds nothing, so a view without the count doesn't gain one that
  // would start from a guess.
  if (typeof count !== "number") return {};
  const changed: { [K in Name]?: number } = {};
  // Never goes below zero: a stale count of 0 changed by -1 stays 0, while 5 changed by -1 becomes
  // 4.
  changed[name] = Math.max(0, count + by) as (typeof changed)[Name];
  return changed;
}

function withPostViewer(post: PostView, viewer: PostViewerState): PostView {
  // Merges the viewer one level down, as a plain spread of the post would drop its other fields. A
  // field given as undefined overwrites the old value, which is how a relation is cleared.
  return { ...post, viewer: { ...post.viewer, ...viewer } };
}

/**
 * Callers get back the type they passed in, while the implementation below works on the plain
 * Post.
 */
export function applyPostPatch<T extends Post>(post: T, patch: PostPatch): T;
export function applyPostPatch(post: Post, patch: PostPatch): Post {
  // Such a post is returned before the type is looked at, so not even an unknown type throws for
  // it.
  if (isEmptyPost(post)) return post;
  const { viewer } = post;
  switch (patch.type) {
    case "createRepost":
      // Keeps the count right when the stored post already shows the repost while the patch is
      // still pending: if the server reports 6, the view stays at 6 and doesn't go to 7.
      if (viewer?.repost) return post;
      return {
        ...withPostViewer(post, { repost: FAKE_URIS.repost }),
        ...changeCount(post, "repostCount", 1),
      };
    case "deleteRepost":
      // A real URI and the placeholder both count as reposted, so this also undoes a createRepost
      // that comes earlier in the list.
      if (!viewer?.repost) return post;
      return { ...withPostViewer(post, { repost: undefined }), ...changeCount(post, "repostCount", -1) };
    case "addLike":
      if (viewer?.like) return post;
      // On a post with 10 likes this gives 11 and a placeholder URI; a second addLike finds that
      // URI and leaves 11.
      return { ...withPostViewer(post, { like: FAKE_URIS.like }), ...changeCount(post, "likeCount", 1) };
    case "removeLike":
      if (!viewer?.like) return post;
      return { ...withPostViewer(post, { like: undefined }), ...changeCount(post, "likeCount", -1) };
    case "addBookmark":
      if (viewer?.bookmarked) return post;
      // Bookmarks are a plain flag in the viewer state, so no placeholder URI is needed.
      return { ...withPostViewer(post, { bookmarked: true }), ...changeCount(post, "bookmarkCount", 1) };
    case "removeBookmark":
      if (!viewer?.bookmarked) return post;
      return { ...withPostViewer(post, { bookmarked: false }), ...changeCount(post, "bookmarkCount", -1) };
    case "hidePost":
      return viewer?.isHidden ? post : withPostViewer(post, { isHidden: true });
    default:
      throw new UnknownPatchTypeError(patch);
  }
}

type Viewer = NonNullable<Profile["viewer"]>;
/** Any profile view: an account's own, the author of a post, the subject of a list entry. */
type ProfileLike = { viewer?: Viewer; followersCount?: number };

export function applyProfilePatch<T extends ProfileLike>(profile: T, patch: ProfilePatch): T {
  const { viewer } = profile;
  // Also works on a profile without a viewer: spreading undefined adds nothing, and the change
  // becomes the whole viewer.
  const withViewer = (change: Viewer): T => ({ ...profile, viewer: { ...viewer, ...change } });
  switch (patch.type) {
    case "followProfile":
      if (viewer?.following) return profile;
      return {
        ...withViewer({ following: FAKE_URIS.following }),
        ...changeCount(profile, "followersCount", 1),
      };
    case "unfollowProfile":
      if (!viewer?.following) return profile;
      return { ...withViewer({ following: undefined }), ...changeCount(profile, "followersCount", -1) };
    case "muteProfile":
      // Compared with true and false exactly, because a missing flag is neither: unmuting a
      // profile without the flag writes false.
      return viewer?.muted === true ? profile : withViewer({ muted: true });
    case "unmuteProfile":
      return viewer?.muted === false ? profile : withViewer({ muted: false });
    case "blockProfile":
      // Touches neither the follow relation nor the follower count.
      return viewer?.blocking ? profile : withViewer({ blocking: FAKE_URIS.blocking });
    case "unblockProfile":
      return viewer?.blocking ? withViewer({ blocking: undefined }) : profile;
    case "updatePostNotificationSubscription":
      // Replaces the subscription as a whole and without comparing, so a repeat yields equal
      // content in a new object.
      return withViewer({ activitySubscription: patch.activitySubscription });
    default:
      throw new UnknownPatchTypeError(patch);
  }
}

export function applyMessagePatch(message: ChatMessage, patch: MessagePatch): ChatMessage {
  // Not every kind of message has the field; a missing or empty one is treated as no reactions.
  const reactions = ("reactions" in message && message.reactions) || [];
  // The same value from two senders is two reactions, and so are two values from one sender.
  const isBy = (did: string, value: string) => (reaction: ReactionView) =>
    reaction.sender.did === did && reaction.value === value;
  switch (patch.type) {
    case "addReaction": {
      const { reaction } = patch;
      // Once the stored message contains the reaction, the pending patch must not show it a second
      // time.
      if (reactions.some(isBy(reaction.sender.did, reaction.value))) return message;
      return { ...message, reactions: [...reactions, reaction] };
    }
    case "removeReaction": {
      const isRemoved = isBy(patch.currentUserDid, patch.value);
      // Returns the message itself when nothing matches, where filtering would build a needless
      // copy.
      if (!reactions.some(isRemoved)) return message;
      return { ...message, reactions: reactions.filter((reaction) => !isRemoved(reaction)) };
    }
    default:
      throw new UnknownPatchTypeError(patch);
  }
}

export function applyConvoPatch(convo: ConvoView, patch: ConvoPatch): ConvoView {
  if (patch.type !== "setConvoMuted") throw new UnknownPatchTypeError(patch);
  // Returning the same object when the state is already reached lets readers see that nothing
  // changed.
  return convo.muted === patch.muted ? convo : { ...convo, muted: patch.muted };
}

/**
 * The work is done by the methods of Preferences. What they throw passes through here, and
 * PatchStore.applyPreferencePatches decides what becomes of it.
 */
export function applyPreferencePatch(preferences: Preferences, patch: PreferencePatch): Preferences {
  switch (patch.type) {
    case "pinFeed":
      return preferences.pinFeed(patch.feedUri, patch.entryType);
    case "unpinFeed":
      return preferences.unpinFeed(patch.feedUri);
    case "subscribeLabeler":
      return preferences.subscribeLabeler(patch.did, patch.labelerInfo);
    case "unsubscribeLabeler":
      return preferences.unsubscribeLabeler(patch.did);
    case "setContentLabelPref":
      return preferences.setContentLabelPref(patch);
    case "removeRecentSearch":
      return preferences.removeRecentSearch(patch.q);
    case "removeRecentSearchProfile":
      return preferences.removeRecentSearchProfile(patch.did);
    default:
      throw new UnknownPatchTypeError(patch);
  }
}

export function applyCurrentUserPatch(user: Profile, patch: CurrentUserPatch): Profile {
  switch (patch.type) {
    case "setPinnedPost":
      return { ...user, pinnedPost: patch.pinnedPost };
    case "clearPinnedPost": {
      // Takes the key out instead of setting it to undefined, so a test for its presence fails as
      // well.
      const { pinnedPost: _, ...rest } = user;
      return rest;
    }
    default:
      throw new UnknownPatchTypeError(patch);
  }
}

/**
 * Replaces the feed alone and carries over the collection's other fields. The patch holds the
 * whole post because both helpers are given it, not just a URI.
 */
export function applyAuthorFeedPatch(authorFeed: AuthorFeed, patch: AuthorFeedPatch): AuthorFeed {
  switch (patch.type) {
    case "pinPost":
      return { ...authorFeed, feed: pinPostInFeed(authorFeed.feed, patch.post) };
    case "unpinPost":
      return { ...authorFeed, feed: unpinPostInFeed(authorFeed.feed, patch.post) };
    default:
      throw new UnknownPatchTypeError(patch);
  }
}
