/*
 * Filters feed items by what they are: replies, reposts, quotes, posts that are gone, or repeats
 * of a thread. Each class takes a list and returns a new one in the same order, without changing
 * the items. A repost is told by the item's reason, and the reply and quote filters let reposts
 * through, so a reposted reply is governed by the repost setting alone.
 */
import {
  getQuotedPost,
  getReplyAuthors,
  getRootUri,
  isEmptyPost,
  isSelfOrFollowing,
} from "../../core/dataHelpers.ts";
import type { ProfileViewBasic } from "../../core/wire.ts";
import { FeedFilter, type FeedItem } from "./feedFilter.ts";

/**
 * The reason is optional and can be of another kind, so its mere presence isn't enough.
 */
function isRepost(item: FeedItem): boolean {
  return item.reason?.$type === "app.bsky.feed.defs#reasonRepost";
}

/** The home timeline shows replies of followed accounts only, and only within conversations the reader knows. */
export class FilterByFollowing extends FeedFilter {
  readonly #currentUser: { did: string } | null;

  constructor(currentUser: { did: string } | null) {
    super();
    this.#currentUser = currentUser;
  }

  override filterFeedItems(items: readonly FeedItem[]): FeedItem[] {
    // With no user, or an empty did, a copy of the whole list is returned.
    const userDid = this.#currentUser?.did;
    return userDid ? items.filter((item) => this.#isKnownConversation(item, userDid)) : [...items];
  }

  #isKnownConversation({ post, reply }: FeedItem, userDid: string): boolean {
    if (!reply) return true;
    // Some post variants, such as a not-found post, carry no author. A reply of that sort is
    // dropped, since nobody can be matched against the follows.
    const author = "author" in post ? post.author : undefined;
    if (!author || !isSelfOrFollowing(author, userDid)) return false;
    const { parentAuthor, grandparentAuthor, rootAuthor } = getReplyAuthors(reply);
    // One known participant is enough. The did comparison admits threads that authors continue
    // themselves: a friend answering their own post stays even if a stranger started the thread.
    return [parentAuthor, grandparentAuthor, rootAuthor].some(
      (other: Pick<ProfileViewBasic, "did" | "viewer"> | undefined) =>
        other && (other.did === author.did || isSelfOrFollowing(other, userDid)),
    );
  }
}

export class FilterReposts extends FeedFilter {
  override filterFeedItems(items: readonly FeedItem[]): FeedItem[] {
    return items.filter((item) => !isRepost(item));
  }
}

export class FilterReplies extends FeedFilter {
  override filterFeedItems(items: readonly FeedItem[]): FeedItem[] {
    return items.filter((item) => !item.reply || isRepost(item));
  }
}

export class FilterQuotePosts extends FeedFilter {
  override filterFeedItems(items: readonly FeedItem[]): FeedItem[] {
    return items.filter((item) => isRepost(item) || !getQuotedPost(item.post));
  }
}

/**
 * Drops items whose post is empty and, unless told otherwise, replies whose parent or root is.
 */
export class FilterEmptyPosts extends FeedFilter {
  readonly #checkParents: boolean;

  constructor({ checkParents = true }: { checkParents?: boolean } = {}) {
    super();
    this.#checkParents = checkParents;
  }

  override filterFeedItems(items: readonly FeedItem[]): FeedItem[] {
    return items.filter(({ post, reply }) => {
      if (isEmptyPost(post)) return false;
      return !this.#checkParents || !reply || (!isEmptyPost(reply.parent) && !isEmptyPost(reply.root));
    });
  }
}

/** Keeps the first item of each thread. */
export class DedupeFeed extends FeedFilter {
  /**
   * When false, reposts pass without being checked or recorded.
   */
  readonly #includeReposts: boolean;

  constructor({ includeReposts = true }: { includeReposts?: boolean } = {}) {
    super();
    this.#includeReposts = includeReposts;
  }

  override filterFeedItems(items: readonly FeedItem[]): FeedItem[] {
    // The set lives for one call, so repeats are found within a single list and not across pages.
    const seenRoots = new Set<string>();
    return items.filter((item) => {
      // Must come before the root is recorded. A repost listed ahead of its thread then doesn't
      // use up the place of the original item.
      if (!this.#includeReposts && isRepost(item)) return true;
      const root = getRootUri(item);
      if (seenRoots.has(root)) return false;
      seenRoots.add(root);
      return true;
    });
  }
}
