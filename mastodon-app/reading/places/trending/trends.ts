import type { mastodon } from "masto";
import { type ApiClient, clientApi } from "../../../core/api/clients.ts";
import { supportsFeature } from "../../../core/api/features.ts";
import { Paginator } from "../../../core/api/paginator.ts";
import { memoizeAsync } from "../../../core/util/memoize.ts";

const MEMO_MS = 600_000;
const PAGE_SIZE = 20;

type Status = mastodon.v1.Status;
type RawList = (params: object) => PromiseLike<{ headers: Headers; data: Status[] }>;

/** A piece of news. Newer servers tell more of it than the network's types know. */
export type TrendLink = mastodon.v1.TrendLink & {
  imageDescription?: string;
  language?: string | null;
  publishedAt?: string | null;
};

/** What the server named shares most, asked for once in ten minutes. */
export const fetchTrendingTags = memoizeAsync(
  async (instance: string) => clientApi({ instance }).masto.v1.trends.tags.list(),
  { expires: MEMO_MS },
);

export const fetchTrendingLinks = memoizeAsync(
  async (instance: string): Promise<TrendLink[]> => clientApi({ instance }).masto.v1.trends.links.list(),
  { expires: MEMO_MS },
);

/** Another software keeps its trends elsewhere, where the kit's types end. */
interface Discoverer {
  discover: { posts: { trending: { list: { $raw: RawList } } } };
}

/** The posts that many people share now. `isOwn` tells whether the server is the current account's. */
export function trendingPostsIterator({ masto }: Pick<ApiClient, "masto">, isOwn: boolean) {
  if (isOwn && supportsFeature("@pixelfed/trending")) {
    const { discover } = masto.v2 as unknown as Discoverer;
    return new Paginator<Status[], object>(discover.posts.trending.list.$raw, { range: "daily" });
  }
  return new Paginator<Status[], object>(masto.v1.trends.statuses.list.$raw, { limit: PAGE_SIZE });
}

/** The posts that mention a piece of news. */
export const linkTimelineIterator = ({ masto }: Pick<ApiClient, "masto">, params: { url: string }) =>
  new Paginator<Status[], { url: string }>(masto.v1.timelines.link.list.$raw, params);
