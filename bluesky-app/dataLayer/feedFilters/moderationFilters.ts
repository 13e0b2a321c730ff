/*
 * Filters feed items by what the reader, labels, plugins or the authors themselves want kept out
 * of sight. The decisions are already attached to the posts, or handed to a constructor, and the
 * filters merely read them. Several look at both the post and the record that it quotes, which two
 * small helpers present in one common shape. Each filter returns a new list in the original order.
 */
import {
  doHideAuthorOnUnauthenticated,
  getBlockedQuote,
  getHidingLabel,
  getMutedQuote,
  getQuotedPost,
  isBlockedByViewer,
  isBlockedPost,
  isBlockingUser,
  isMutedPost,
} from "../../core/dataHelpers.ts";
import type { LabelDecision, ProfileViewBasic } from "../../core/wire.ts";
import { FeedFilter, type FeedItem } from "./feedFilter.ts";

/** What hydration may have put on a post or on the record that it quotes. */
interface Marks {
  author?: ProfileViewBasic;
  /**
   * A post carries its hidden mark inside viewer, while a quoted record carries it directly, as
   * the next field.
   */
  viewer?: { isHidden?: boolean };
  isHidden?: boolean;
  contentLabel?: LabelDecision | null;
  badgeLabels?: LabelDecision[];
  mediaLabel?: LabelDecision | null;
}

function marksOfPost(item: FeedItem): Marks {
  // The cast checks nothing at runtime. Post variants may lack any of these fields, which is why
  // all of them are optional and read with care.
  return item.post as Marks;
}
/**
 * Null means that the item quotes no post; callers must allow for it.
 */
function marksOfQuote(item: FeedItem): Marks | null {
  return getQuotedPost(item.post) as Marks | null;
}

/** Drops quotes of accounts that block the reader or are blocked by them; blocks between others don't count. */
export class FilterBlockedQuotes extends FeedFilter {
  override filterFeedItems(items: readonly FeedItem[]): FeedItem[] {
    return items.filter((item) => {
      // A blocked quote alone isn't reason enough. If neither the reader nor the quoted account
      // blocks the other, the item stays.
      const quote = getBlockedQuote(item.post);
      return !quote || !(isBlockingUser(quote) || isBlockedByViewer(quote));
    });
  }
}

export class FilterBlockedPosts extends FeedFilter {
  override filterFeedItems(items: readonly FeedItem[]): FeedItem[] {
    return items.filter((item) => !isBlockedPost(item.post));
  }
}

export class FilterMutedQuotes extends FeedFilter {
  override filterFeedItems(items: readonly FeedItem[]): FeedItem[] {
    return items.filter((item) => !getMutedQuote(item.post));
  }
}

/**
 * A muted parent or root also removes the reply, so a friend's answer to a muted account goes too.
 */
export class FilterMutedPosts extends FeedFilter {
  override filterFeedItems(items: readonly FeedItem[]): FeedItem[] {
    return items.filter(
      ({ post, reply }) =>
        !isMutedPost(post) && !(reply && (isMutedPost(reply.parent) || isMutedPost(reply.root))),
    );
  }
}

export class FilterHiddenPosts extends FeedFilter {
  override filterFeedItems(items: readonly FeedItem[]): FeedItem[] {
    return items.filter((item) => !marksOfPost(item).viewer?.isHidden && !marksOfQuote(item)?.isHidden);
  }
}

/**
 * Null marks count as not hidden, so an item without a quote is judged by its post alone. The
 * content label is compared here, and the remaining labels are left to getHidingLabel.
 */
function isLabeledToHide(marks: Marks | null): boolean {
  return marks !== null && (marks.contentLabel?.visibility === "hide" || getHidingLabel(marks) !== null);
}

export class FilterContentLabeledPosts extends FeedFilter {
  override filterFeedItems(items: readonly FeedItem[]): FeedItem[] {
    return items.filter(
      (item) => !isLabeledToHide(marksOfPost(item)) && !isLabeledToHide(marksOfQuote(item)),
    );
  }
}

/** Honours accounts that ask not to be shown to signed-out readers. */
export class FilterUnauthorizedPosts extends FeedFilter {
  readonly #isAuthenticated: boolean;

  constructor(isAuthenticated: boolean) {
    super();
    this.#isAuthenticated = isAuthenticated;
  }

  override filterFeedItems(items: readonly FeedItem[]): FeedItem[] {
    if (this.#isAuthenticated) return [...items];
    // Both the author and the quoted author must agree to be shown. A missing author raises no
    // objection, so a post without a quote depends on its own author.
    return items.filter((item) =>
      [marksOfPost(item).author, marksOfQuote(item)?.author].every(
        (author) => !author || !doHideAuthorOnUnauthenticated(author),
      ),
    );
  }
}

/** Post URI to whether a plugin's filter keeps it. */
export type PluginKeepFlags = Readonly<Record<string, boolean>>;

export class FilterPluginFilteredPosts extends FeedFilter {
  readonly #keepFlags: PluginKeepFlags;

  constructor(keepFlags: PluginKeepFlags) {
    super();
    this.#keepFlags = keepFlags;
  }

  override filterFeedItems(items: readonly FeedItem[]): FeedItem[] {
    // Only an explicit false hides a post. A URI without an entry gives undefined and stays, so
    // posts that no plugin has judged remain visible.
    return items.filter((item) => this.#keepFlags[item.post.uri] !== false);
  }
}
