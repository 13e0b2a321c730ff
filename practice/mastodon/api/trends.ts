/*
 * Serves the trend routes by computing each ranking from the world's posts at request time. Every
 * handler starts from the same list of eligible posts, derives posts, tags or links from it, sorts
 * them by its own measure, and passes the sorted list to one paging step. That step cuts the page
 * first and renders afterwards, so the costly entity building runs just for items on the page.
 */
import { Answer } from "../../shared/http.ts";
import { showStatus } from "../entities/status.ts";
import type { Post } from "../types.ts";
import { type ApiRoutes, type Ask, takeByOffset } from "./ask.ts";
import { showTag } from "./timelines.ts";

const DAY_MS = 86_400_000;

const listTrending = ({ world, server }: Ask) =>
  [...world.posts.values()].filter(
    (post) =>
      post.visibility === "public" &&
      !post.isDeleted &&
      !post.inReplyTo &&
      !post.boostOf &&
      server.knows(post.uri) &&
      !world.getActor(post.author).isLimited,
  );

/**
 * Boosts from afar count double: 2 local favourites, 3 far ones and 4 far boosts weigh 2 + 3 + 8 =
 * 13.
 */
const weigh = (post: Post) => post.favouritedBy.size + post.farFavourites + post.farBoosts * 2;

function answerSome<Item>(ask: Ask, items: Item[], usual: number, show: (item: Item) => unknown): Answer {
  const { page, headers } = takeByOffset(ask, items, usual);
  return new Answer(200, page.map(show), headers);
}

function listTags(ask: Ask) {
  const counts = new Map<string, number>();
  for (const { tags } of listTrending(ask)) {
    // Lower case merges spellings, so "Tea" and "tea" share one count.
    for (const tag of tags) counts.set(tag.toLowerCase(), (counts.get(tag.toLowerCase()) ?? 0) + 1);
  }
  const names = [...counts].sort(([, a], [, b]) => b - a).map(([name]) => name);
  return answerSome(ask, names, 10, (name) => showTag(ask, name));
}

function listLinks(ask: Ask) {
  const postsOf = new Map<string, Post[]>();
  for (const post of listTrending(ask)) {
    // Groups are made with their first post in them, so no group is empty.
    if (post.card) postsOf.set(post.card.url, [...(postsOf.get(post.card.url) ?? []), post]);
  }
  const links = [...postsOf.values()].sort((a, b) => b.length - a.length);
  const today = Math.floor(Date.now() / DAY_MS) * DAY_MS;
  return answerSome(ask, links, 10, (posts) => {
    const [post] = posts;
    // The history is a falling curve, not a daily count. Three posts, the first with 5 far boosts,
    // give 17 shares: today shows 17 accounts and 20 uses, yesterday 8 and 10.
    const shares = posts.length * 4 + (post?.farBoosts ?? 0);
    const history = Array.from({ length: 7 }, (_, back) => ({
      day: String((today - back * DAY_MS) / 1000),
      accounts: String(Math.floor(shares / (back + 1))),
      uses: String(Math.floor((shares * 1.2) / (back + 1))),
    }));
    return { ...Object(post ? showStatus(ask, post).card : {}), history };
  });
}

export const trendRoutes: ApiRoutes = {
  "GET /api/v1/trends/statuses": (ask) =>
    answerSome(
      ask,
      listTrending(ask).sort((a, b) => weigh(b) - weigh(a)),
      20,
      (post) => showStatus(ask, post),
    ),
  "GET /api/v1/trends/tags": listTags,
  "GET /api/v1/trends/links": listLinks,
};
