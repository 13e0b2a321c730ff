import type { Pool } from "pg";
import { getLimit, getParameter, type Routes, ServiceError } from "./router.ts";

const PREFIX = "/xrpc/app.bsky.feed.";

/** What each feed shows, by its record key: a condition on `post` and an order. */
const FEED_QUERIES: Record<string, { where: string; order: string }> = {
  "whats-hot": {
    where: `post."replyParent" is null`,
    order: `coalesce(agg."likeCount", 0) desc, post."sortAt" desc`,
  },
  reading: {
    where: `post.text ~* '#kettleclub|\\m(book|novel|read|reading)\\M' and post."replyParent" is null`,
    order: `post."sortAt" desc`,
  },
  pictures: {
    where: `exists (select 1 from app_view.post_embed_image image where image."postUri" = post.uri)`,
    order: `post."sortAt" desc`,
  },
  "small-hours": {
    where: `substr(post."sortAt", 12, 2) < '05' and post."replyParent" is null`,
    order: `post."sortAt" desc`,
  },
};

/** The feed generator behind the feeds of the seed. */
export function createFeedRoutes(pool: Pool, did: string): Routes {
  return {
    async [`${PREFIX}getFeedSkeleton`](call) {
      const feed = getParameter(call, "feed");
      const query = FEED_QUERIES[feed.split("/").at(-1) ?? ""];
      if (!query) throw new ServiceError("UnknownFeed", "unknown feed");
      const limit = getLimit(call, 50);
      const start = Number(call.query.get("cursor") ?? 0);
      const { rows } = await pool.query<{ uri: string }>(
        `select post.uri from app_view.post left join app_view.post_agg agg on agg.uri = post.uri
         where ${query.where} order by ${query.order} limit $1 offset $2`,
        [limit, start],
      );
      return {
        feed: rows.map(({ uri }) => ({ post: uri })),
        ...(rows.length === limit ? { cursor: String(start + limit) } : {}),
      };
    },
    async [`${PREFIX}describeFeedGenerator`]() {
      const { rows } = await pool.query<{ uri: string }>(
        `select uri from app_view.feed_generator where "feedDid" = $1`,
        [did],
      );
      return { did, feeds: rows };
    },
    [`${PREFIX}sendInteractions`]: () => ({}),
  };
}
