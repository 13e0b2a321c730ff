/**
 * The marks that the account's preferences put on posts and profiles. A step that has nothing to add gives
 * back the very object it got, so that nothing is drawn again for it.
 */

import { isEmptyPost, transformNestedQuotes } from "../../core/dataHelpers.ts";
import type {
  ChatMessage,
  LabelDecision,
  Post,
  PostView,
  ProfileViewBasic,
  QuotedRecord,
  QuotedRecordView,
} from "../../core/wire.ts";
import type { Preferences } from "../preferences.ts";

/** Quoted feeds, lists and missing posts lack members of a quoted post; whoever reads these counts them as empty. */
function asQuotedPost(quote: QuotedRecord): QuotedRecordView {
  return quote as QuotedRecordView;
}

/** What they have written themselves is never kept from the reader. */
function isOwn(post: PostView | QuotedRecordView, userDid: string | null): boolean {
  return userDid !== null && post.author?.did === userDid;
}

export function applyMutedWords(post: Post, preferences: Preferences, userDid: string | null): Post {
  if (preferences.getMutedWords().length === 0 || isEmptyPost(post) || isOwn(post, userDid)) return post;
  return preferences.postHasMutedWord(post)
    ? { ...post, viewer: { ...post.viewer, hasMutedWord: true } }
    : post;
}

export function applyIsHidden(post: Post, preferences: Preferences): Post {
  if (!preferences.isPostHidden(post.uri)) return post;
  // A blocked post can be hidden as well.
  const { viewer } = post as Partial<PostView>;
  const marked = { ...post, viewer: { ...viewer, isHidden: true } };
  return marked;
}

function warnOnly<T extends LabelDecision | null>(decision: T): T {
  return decision?.visibility === "hide" ? { ...decision, visibility: "warn" } : decision;
}

function applyLabelsToPost<T extends PostView | QuotedRecordView>(
  post: T,
  preferences: Preferences,
  userDid: string | null,
): T {
  const judge: typeof warnOnly = isOwn(post, userDid) ? warnOnly : (decision) => decision;
  const badgeLabels = preferences.getBadgeLabelsForPost(post).map(judge);
  const contentLabel = judge(preferences.getContentLabel(post));
  const mediaLabel = judge(preferences.getMediaLabel(post));
  const blurLabel = preferences.getProfileBlurLabel(post.author);
  if (badgeLabels.length === 0 && !contentLabel && !mediaLabel && !blurLabel) return post;
  return {
    ...post,
    ...(badgeLabels.length > 0 ? { badgeLabels } : {}),
    ...(contentLabel ? { contentLabel } : {}),
    ...(mediaLabel ? { mediaLabel } : {}),
    ...(blurLabel ? { author: { ...post.author, blurLabel } } : {}),
  };
}

export function applyLabels(post: Post, preferences: Preferences, userDid: string | null): Post {
  return isEmptyPost(post) ? post : applyLabelsToPost(post, preferences, userDid);
}

/** All of these marks, for what a post or a message quotes. */
export function applyToQuotes<T extends Post | ChatMessage>(
  item: T,
  preferences: Preferences,
  userDid: string | null,
): T {
  const hasMutedWords = preferences.getMutedWords().length > 0;
  return transformNestedQuotes(item, (record) => {
    const quote = asQuotedPost(record);
    const hasMutedWord = hasMutedWords && !isOwn(quote, userDid) && preferences.quotedPostHasMutedWord(quote);
    const isHidden = "uri" in record && preferences.isPostHidden(record.uri);
    const marks = { ...(hasMutedWord ? { hasMutedWord } : {}), ...(isHidden ? { isHidden } : {}) };
    return applyLabelsToPost(hasMutedWord || isHidden ? { ...quote, ...marks } : quote, preferences, userDid);
  });
}

export function applyProfileLabels<T extends Pick<ProfileViewBasic, "labels">>(
  profile: T,
  preferences: Preferences,
): T {
  const blurLabel = preferences.getProfileBlurLabel(profile);
  const badgeLabels = preferences.getBadgeLabelsForProfile(profile);
  if (!blurLabel && badgeLabels.length === 0) return profile;
  return {
    ...profile,
    ...(blurLabel ? { blurLabel } : {}),
    ...(badgeLabels.length > 0 ? { badgeLabels } : {}),
  };
}
