/*
 * Opens a screen that lists the people or posts behind one of a post's counts. The caller hands
 * over its texts, the name of a request and a function that draws the list; the address of the
 * post comes from the route. Two requests run side by side, one for the list and one for the
 * thread, and the status of the second explains a list whose post is missing.
 */
import { isPostView } from "../../core/dataHelpers.ts";
import { formatLargeNumber } from "../../core/utils.ts";
import type { PostView } from "../../core/wire.ts";
import { requestErrorTemplate } from "../../ui/controls/loadError.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { getPostUriFromParams } from "../shared/addresses.ts";
import { showListScreen } from "../shared/listScreen.ts";
import { isPostNotFound } from "./postNotFound.ts";

export interface EngagementListOptions {
  postUri: string;
  loadMore: (cursor: string | null) => Promise<void>;
  failure: unknown;
}
export interface EngagementOptions {
  id: string;
  title: string;
  pageTitle: string;
  count: "likeCount" | "repostCount" | "quoteCount";
  words: [one: string, other: string];
  loader: "loadPostLikes" | "loadPostReposts" | "loadPostQuotes";
  errorText: string;
  list: (options: EngagementListOptions) => unknown;
}

function getSubtitle(post: PostView | null, { count, words }: EngagementOptions): string | null {
  // An unknown post, a missing count and zero all give no subtitle. A count of 1 takes the first
  // word, as in "1 like", and a count of 2 the second, as in "2 likes".
  const number = post?.[count] ?? 0;
  return number > 0 ? `${formatLargeNumber(number)} ${number === 1 ? words[0] : words[1]}` : null;
}

/** Who liked, reposted or quoted one post. */
export async function showEngagementScreen(call: ScreenCall, options: EngagementOptions): Promise<void> {
  const { dataLayer, identityResolver } = call.context;
  const { requests, derived } = dataLayer;
  const postUri = await getPostUriFromParams(call.params, identityResolver);
  const loadMore = (cursor: string | null) => requests[options.loader](postUri, { cursor: cursor ?? "" });
  const threadStatusKey = `loadPostThread-${postUri}`;
  /** Of a post that isn't there, servers say that nobody likes it. */
  const explainMissingPost = () =>
    isPostNotFound(requests.statusStore.$statuses.get(threadStatusKey).error)
      ? requestErrorTemplate(requests, threadStatusKey, "Post not found")
      : null;
  showListScreen(call, {
    id: options.id,
    pageTitle: () => options.pageTitle,
    header: () => {
      const post = derived.$hydratedPosts.get(postUri);
      return { title: options.title, subtitle: getSubtitle(isPostView(post) ? post : null, options) };
    },
    statusKey: `${options.loader}-${postUri}`,
    errorText: options.errorText,
    otherStatusKeys: [threadStatusKey],
    // The list's own failure goes first. The thread's status is looked at only where there is
    // none, and of its errors only a missing post counts here.
    list: (failure) => options.list({ postUri, loadMore, failure: failure ?? explainMissingPost() }),
    load: () => [requests.loadPostThread(postUri), requests[options.loader](postUri)],
  });
}
