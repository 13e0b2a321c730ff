/*
 * Decides which queries a plugin may make and in what form its parameters are sent on. Names are
 * matched against two fixed lists, and a name in neither is refused by the caller. The answer
 * "private" makes the caller ask for a session and a permission as well, so moving a name between
 * the lists changes who can read it.
 */
import { isRecord } from "../readers.ts";

/**
 * Counts names as given, including those whose value is null.
 */
const MAX_PARAMS = 20;
/**
 * Applies to each text on its own, also within a list; 2000 characters pass, 2001 don't.
 */
const MAX_PARAM_LENGTH = 2000;

/** What anybody may read. */
const PUBLIC_XRPC_QUERIES: ReadonlySet<string> = new Set([
  "app.bsky.actor.getProfile",
  "app.bsky.actor.getProfiles",
  "app.bsky.actor.searchActors",
  "app.bsky.actor.searchActorsTypeahead",
  "app.bsky.feed.getActorFeeds",
  "app.bsky.feed.getAuthorFeed",
  "app.bsky.feed.getFeedGenerator",
  "app.bsky.feed.getFeedGenerators",
  "app.bsky.feed.getLikes",
  "app.bsky.feed.getListFeed",
  "app.bsky.feed.getPostThread",
  "app.bsky.feed.getPosts",
  "app.bsky.feed.getQuotes",
  "app.bsky.feed.getRepostedBy",
  "app.bsky.feed.searchPosts",
  "app.bsky.graph.getFollowers",
  "app.bsky.graph.getFollows",
  "app.bsky.graph.getKnownFollowers",
  "app.bsky.graph.getList",
  "app.bsky.graph.getLists",
  "app.bsky.graph.getRelationships",
  "app.bsky.graph.getStarterPack",
  "app.bsky.graph.getStarterPacks",
  "app.bsky.labeler.getServices",
]);
/** What only the account itself can read. */
const PRIVATE_XRPC_QUERIES: ReadonlySet<string> = new Set([
  "app.bsky.actor.getPreferences",
  "app.bsky.bookmark.getBookmarks",
  "app.bsky.feed.getActorLikes",
  "app.bsky.feed.getTimeline",
  "app.bsky.graph.getBlocks",
  "app.bsky.graph.getListBlocks",
  "app.bsky.graph.getListMutes",
  "app.bsky.graph.getMutes",
  "app.bsky.notification.getUnreadCount",
  "app.bsky.notification.listNotifications",
]);

/** Null for everything that plugins may not ask, all writes among it. */
export function getXrpcQueryAccess(nsid: string): "public" | "private" | null {
  // The match is exact, so a name in different case is in neither list.
  if (PUBLIC_XRPC_QUERIES.has(nsid)) return "public";
  return PRIVATE_XRPC_QUERIES.has(nsid) ? "private" : null;
}

/** Checks a query's parameters and leaves out those without a value. */
export function sanitizeXrpcParams(params: unknown): Record<string, unknown> {
  if (params === null || params === undefined) return {};
  if (!isRecord(params)) throw new Error("xrpcQuery params must be an object");
  const entries = Object.entries(params);
  if (entries.length > MAX_PARAMS) throw new Error("xrpcQuery: too many params");
  // Only null and undefined are left out; false, 0 and an empty text are values and stay.
  const given = entries.filter(([, value]) => value !== null && value !== undefined);
  for (const [name, value] of given) {
    // A single value is treated as a list of one. Lists may not be nested: [["b"]] has a list as
    // its item and is refused, as is a null inside a list.
    for (const single of Array.isArray(value) ? value : [value]) {
      if (!["string", "number", "boolean"].includes(typeof single))
        throw new Error(`xrpcQuery: param "${name}" has an unsupported type`);
      if (typeof single === "string" && single.length > MAX_PARAM_LENGTH)
        throw new Error(`xrpcQuery: param "${name}" is too long`);
    }
  }
  return Object.fromEntries(given);
}
