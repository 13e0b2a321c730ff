/**
 * The marks that the account's preferences put on posts and profiles. A step that has nothing to add gives
 * back the very object it got, so that nothing is drawn again for it.
 */

import { isEmptyPost, transformNestedQuotes } from "../../dataHelpers.ts";
import type { Post, PostView, ProfileViewBasic, QuotedRecord, QuotedRecordView } from "../../wire.ts";
import type { Preferences } from "../preferences.ts";

/** Quoted feeds, lists and missing posts lack members of a quoted post; whoever reads these counts them as empty. */
function asQuotedPost(quote: QuotedRecord): QuotedRecordView {
  return quote as QuotedRecordView;
}

export function applyMutedWords(post: Post, preferences: Preferences): Post {
  if (preferences.getMutedWords().length === 0) return post;
  const isMuted = !isEmptyPost(post) && preferences.postHasMutedWord(post);
  const marked = isMuted ? { ...post, viewer: { ...post.viewer, hasMutedWord: true } } : post;
  return transformNestedQuotes(marked, (quote) =>
    preferences.quotedPostHasMutedWord(asQuotedPost(quote))
      ? { ...asQuotedPost(quote), hasMutedWord: true }
      : quote,
  );
}

export function applyIsHidden(post: Post, preferences: Preferences): Post {
  // A blocked post can be hidden as well.
  const { viewer } = post as Partial<PostView>;
  const marked = preferences.isPostHidden(post.uri)
    ? { ...post, viewer: { ...viewer, isHidden: true } }
    : post;
  return transformNestedQuotes(marked, (quote) =>
    "uri" in quote && preferences.isPostHidden(quote.uri)
      ? { ...asQuotedPost(quote), isHidden: true }
      : quote,
  );
}

function applyLabelsToPost<T extends PostView | QuotedRecordView>(post: T, preferences: Preferences): T {
  const badgeLabels = preferences.getBadgeLabelsForPost(post);
  const contentLabel = preferences.getContentLabel(post);
  const mediaLabel = preferences.getMediaLabel(post);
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

export function applyLabels(post: Post, preferences: Preferences): Post {
  const labelled = isEmptyPost(post) ? post : applyLabelsToPost(post, preferences);
  return transformNestedQuotes(labelled, (quote) => applyLabelsToPost(asQuotedPost(quote), preferences));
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
