import {
  attachJoinLinkPreviewToEmbed,
  createBlockedPost,
  createEmbedFromPost,
  createUnavailablePost,
  getBlockedQuote,
  getJoinLinkCodeFromEmbed,
  isBlockedByViewer,
  isBlockedPost,
  isBlockingUser,
  isEmptyPost,
  isNotFoundPost,
  markBlockedQuoteNotFound,
  replaceBlockedQuote,
  transformNestedQuotes,
} from "../../core/dataHelpers.ts";
import { ComputedMap } from "../../core/signals.ts";
import type { ChatMessage, Post, ProfileViewBasic } from "../../core/wire.ts";
import type { Preferences } from "../preferences.ts";
import {
  applyIsHidden,
  applyLabels,
  applyMutedWords,
  applyProfileLabels,
  applyToQuotes,
} from "./moderation.ts";
import type { ViewInputs } from "./viewInputs.ts";

/** By the post as it came: whatever else changes, it stays one object, and lists don't draw it again. */
const typedPosts = new WeakMap<Post, Post>();

/** The network names the type only where a placeholder could stand as well; screens tell the two apart everywhere. */
function addType(post: Post): Post {
  if (isEmptyPost(post) || post.$type) return post;
  const typed = typedPosts.get(post) ?? { ...post, $type: "app.bsky.feed.defs#postView" };
  typedPosts.set(post, typed);
  return typed;
}

/** Single posts, and the marks of profiles, as the screens draw them. */
export function createPostViews(views: ViewInputs) {
  const { $preferences, dataStore, patchStore, userDid } = views;

  const $hydratedPosts = new ComputedMap((uri: string) =>
    hydratePost(patchStore.$patchedPosts.get(uri), $preferences.get()),
  );

  /** What is known of a post that only a quote has brought; for the time until it is loaded. */
  const $hydratedEmbeddedPosts = new ComputedMap((uri: string) =>
    hydratePost(dataStore.$embeddedPosts.get(uri), $preferences.get()),
  );

  /** Lists that show posts outside their thread say whom a reply answers. */
  const postsWithParentAuthor = new ComputedMap((uri: string) => attachParentAuthor($hydratedPosts.get(uri)));
  function getPostWithParentAuthor(uri: string): Post | null {
    return postsWithParentAuthor.get(uri);
  }

  function hydratePost(
    post: Post | null | undefined,
    preferences: Preferences | null | undefined,
  ): Post | null {
    if (!post || !preferences) return null;
    try {
      return hydrate(post, preferences);
    } catch (error) {
      // One malformed post must not take its feed or thread along.
      console.error("A post can't be read", error, post);
      return createUnavailablePost(post.uri);
    }
  }

  function hydrate(post: Post, preferences: Preferences): Post {
    if (!isBlockedPost(post) && "author" in post && post.author?.viewer?.blocking) {
      const { $type: _, ...author } = post.author;
      return createBlockedPost({ uri: post.uri, author });
    }
    const complete = attachJoinLinkPreview(withdrawQuotes(resolveBlockedQuote(addType(post))));
    const marked = applyIsHidden(applyMutedWords(complete, preferences, userDid), preferences);
    return applyToQuotes(applyLabels(marked, preferences, userDid), preferences, userDid);
  }

  /** A quote that a block between two others has withheld is shown; one by or of the reader stays blocked. */
  function resolveBlockedQuote(post: Post): Post {
    const quote = getBlockedQuote(post);
    if (!quote) return post;
    if (dataStore.$unavailablePosts.get(quote.uri)) return markBlockedQuoteNotFound(post, quote.uri);
    if (isBlockingUser(quote) || isBlockedByViewer(quote)) return post;
    if (leadsBackTo(post.uri, quote.uri)) return post;
    const quoted = $hydratedPosts.get(quote.uri);
    if (!quoted || isBlockedPost(quoted)) return post;
    return replaceBlockedQuote(post, isEmptyPost(quoted) ? quoted : createEmbedFromPost(quoted));
  }

  /** A quote stays as it was loaded, although the reader may have blocked its author or deleted it since. */
  function withdrawQuotes(post: Post): Post {
    return transformNestedQuotes(post, (quote) => {
      if (quote.$type !== "app.bsky.embed.record#viewRecord") return quote;
      const { uri, author } = quote;
      const stored = dataStore.$posts.get(uri);
      if (isNotFoundPost(stored)) return { $type: "app.bsky.embed.record#viewNotFound", uri, notFound: true };
      if (!author?.viewer?.blocking) return quote;
      const { did, viewer } = author;
      return { $type: "app.bsky.embed.record#viewBlocked", uri, blocked: true, author: { did, viewer } };
    });
  }

  /** Posts can quote each other in a circle, and none of them can then be shown within itself. */
  function leadsBackTo(uri: string, quotedUri: string): boolean {
    const seen = new Set<string>();
    let next: string | undefined = quotedUri;
    while (next !== undefined && !seen.has(next)) {
      if (next === uri) return true;
      seen.add(next);
      const quoted = patchStore.$patchedPosts.get(next);
      next = quoted ? getBlockedQuote(quoted)?.uri : undefined;
    }
    return false;
  }

  /** Shows a link to a group chat as an invitation, once its preview is loaded. */
  function attachJoinLinkPreview<T extends Post | ChatMessage>(item: T): T {
    const embed = "embed" in item ? item.embed : undefined;
    const code = getJoinLinkCodeFromEmbed(embed);
    const preview = code ? dataStore.$joinLinkPreviewsByCode.get(code) : null;
    const joinLink = embed && preview ? attachJoinLinkPreviewToEmbed(embed, preview) : null;
    return joinLink ? { ...item, embed: joinLink } : item;
  }

  function hydrateProfileLabels<T extends Pick<ProfileViewBasic, "labels">>(
    profile: T,
    preferences: Preferences,
  ): T {
    return applyProfileLabels(profile, preferences);
  }

  function attachParentAuthor<T extends Post | null | undefined>(post: T): T {
    const reply = post && "record" in post ? post.record?.reply : undefined;
    const parent = reply?.parent?.uri ? $hydratedPosts.get(reply.parent.uri) : null;
    if (!post || !("record" in post) || !parent) return post;
    return { ...post, parentAuthor: "author" in parent ? parent.author : undefined };
  }

  return {
    $hydratedPosts,
    $hydratedEmbeddedPosts,
    getPostWithParentAuthor,
    hydratePost,
    resolveBlockedQuote,
    attachJoinLinkPreview,
    hydrateProfileLabels,
    attachParentAuthor,
  };
}
