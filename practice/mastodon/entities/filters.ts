/*
 * Keeps the filters of each world and reports which of a viewer's filters a post hits. Matching
 * gathers the post's readable text, drops filters that are expired or belong to others, and then
 * tests keywords and singled-out posts. Each hit carries a short form of its filter.
 */
import type { Post } from "../types.ts";
import type { Server, World } from "../world.ts";
import { type Entity, toDate } from "./account.ts";

export interface Filter {
  id: string;
  owner: string;
  title: string;
  context: string[];
  /**
   * Null means that the filter does not expire.
   */
  expiresAtMs: number | null;
  action: string;
  keywords: { id: string; keyword: string; isWhole: boolean }[];
  statuses: { id: string; post: string }[];
}

const filtersOf = new WeakMap<World, Filter[]>();

export function getFilters(world: World): Filter[] {
  const filters = filtersOf.get(world) ?? [];
  filtersOf.set(world, filters);
  return filters;
}

/**
 * Matches pass false for `withParts`, as they list the keywords and posts hit separately.
 */
export function showFilter(server: Server, filter: Filter, withParts = true): Entity {
  return {
    id: filter.id,
    title: filter.title,
    context: filter.context,
    expires_at: filter.expiresAtMs === null ? null : toDate(filter.expiresAtMs),
    filter_action: filter.action,
    ...(withParts && {
      keywords: filter.keywords.map(({ id, keyword, isWhole }) => ({ id, keyword, whole_word: isWhole })),
      statuses: filter.statuses.map(({ id, post }) => ({ id, status_id: server.getId(post) })),
    }),
  };
}

function holds(text: string, keyword: string, isWhole: boolean): boolean {
  // Escapes pattern signs, so that "c++" is searched for literally.
  const pattern = keyword.replace(/[.*+?^${}()|[\]\\]/g, "\\$&");
  // Lookarounds replace \b, which knows just ASCII letters. As a whole word, "tea" hits "Tea!" but
  // not "teapot".
  return new RegExp(isWhole ? `(?<![\\p{L}\\p{N}_])${pattern}(?![\\p{L}\\p{N}_])` : pattern, "iu").test(text);
}

/** What the server says of a post that the viewer's filters hit. */
export function findFilters(world: World, server: Server, viewer: string, post: Post): Entity[] {
  // People's own posts are not filtered for them.
  if (post.author === viewer) return [];
  // Line breaks between the parts keep a phrase from matching across, say, two poll options.
  const text = [
    post.spoilerText,
    post.text,
    ...(post.poll?.options ?? []),
    ...post.media.map((m) => m.description),
  ].join("\n");
  return getFilters(world)
    .filter(
      ({ owner, expiresAtMs }) => owner === viewer && (expiresAtMs ?? Number.POSITIVE_INFINITY) > Date.now(),
    )
    .flatMap((filter) => {
      const words = filter.keywords.filter(({ keyword, isWhole }) => holds(text, keyword, isWhole));
      const posts = filter.statuses.filter((each) => each.post === post.uri);
      // One keyword or one listed post is enough for a hit.
      if (words.length + posts.length === 0) return [];
      return {
        filter: showFilter(server, filter, false),
        keyword_matches: words.map(({ keyword }) => keyword),
        status_matches: posts.map((each) => server.getId(each.post)),
      };
    });
}
