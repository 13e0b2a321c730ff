/*
 * Answers the search route with accounts, posts, hashtags and, on servers that are not older ones,
 * collections. A query that is a web address goes to resolve first, and what that finds is the
 * whole answer. Otherwise the query runs as an ordinary search per section, where searchPosts
 * splits it into operators and plain words and keeps the posts that satisfy both. The requested
 * type, offset and limit are applied to each section separately.
 */
import { showAccount } from "../entities/account.ts";
import { findCollections, showCollection } from "../entities/collections.ts";
import { showStatus } from "../entities/status.ts";
import type { Post } from "../types.ts";
import { searchPeople } from "./accounts.ts";
import { ApiError, type ApiRoutes, type Ask } from "./ask.ts";
import { newestFirst, showTag } from "./timelines.ts";

/**
 * An operator has to start the query or follow white space. In `cats -has:media from:"me"` this
 * finds `-`, `has`, `media` and an unsigned `from` with `"me"`, quotes included, which leaves
 * `cats` as a plain word.
 */
const OPERATOR = /(?<!\S)(-?)(from|has|is|language|in|before|after|during):("[^"]+"|\S+)/g;

/**
 * Gives the UTC day as year-month-day with leading zeros, so comparing two such strings as text
 * also orders them in time.
 */
const toDay = (ms: number) => new Date(ms).toISOString().slice(0, 10);

/** Whether a post has what "has:media", "is:reply" or "from:me" ask for. */
function fits(ask: Ask, post: Post, name: string, value: string): boolean {
  const { world, server, viewer } = ask;
  const day = toDay(post.createdAtMs);
  if (name === "from") {
    return post.author === (value === "me" ? viewer : world.findActor(value, server)?.uri);
  }
  // Both bounds leave out the named day itself: a post of 2024-05-02 fits neither
  // before:2024-05-02 nor after:2024-05-02, but does fit during:2024-05-02.
  if (name === "before") return day < value;
  if (name === "after") return day > value;
  if (name === "during") return day === value;
  if (name === "language") return post.language === value;
  // A value other than "library" sets no limit, so the operator then lets the post through.
  if (name === "in")
    return value !== "library" || post.author === viewer || post.favouritedBy.has(viewer ?? "");
  const traits: Record<string, boolean> = {
    media: post.media.length > 0,
    image: post.media.some(({ type }) => type === "image"),
    video: post.media.some(({ type }) => type === "video"),
    audio: post.media.some(({ type }) => type === "audio"),
    poll: post.poll !== null,
    link: post.card !== null,
    embed: post.card?.type === "video",
    reply: post.inReplyTo !== null,
    sensitive: post.isSensitive,
    quote: post.quoteOf !== null,
  };
  // An unknown trait counts as absent: `has:unknown` finds nothing, while `-has:unknown` excludes
  // nothing.
  return traits[value] ?? false;
}

/** Strangers' posts are found only where their author allows it; those that one has to do with always are. */
function isSearchable({ world, viewer }: Ask, post: Post): boolean {
  if (post.visibility === "public" && world.getActor(post.author).isIndexable) return true;
  return (
    post.author === viewer || post.mentions.includes(viewer ?? "") || post.favouritedBy.has(viewer ?? "")
  );
}

/**
 * Signed-out viewers and empty queries get no posts. Words are matched as lower-case substrings of
 * the spoiler and text together, and each has to occur. Deleted posts stay in the result on
 * purpose: search cuts the page first and drops them afterwards, so a page of 20 with 2 deleted
 * posts shows 18.
 */
function searchPosts(ask: Ask, query: string): Post[] {
  const { world, server, viewer } = ask;
  if (!viewer || !query) return [];
  const operators = [...query.matchAll(OPERATOR)];
  const words = query
    .replace(OPERATOR, "")
    .toLowerCase()
    .split(/[\s"]+/)
    .filter(Boolean);
  return newestFirst(world.posts.values()).filter(
    (post) =>
      !post.boostOf &&
      server.knows(post.uri) &&
      // An index learns late of what was deleted, which then leaves its page short.
      (post.isDeleted || world.canSee(viewer, post)) &&
      isSearchable(ask, post) &&
      words.every((word) => `${post.spoilerText} ${post.text}`.toLowerCase().includes(word)) &&
      operators.every(
        ([, minus, name = "", value = ""]) =>
          fits(ask, post, name, value.replaceAll('"', "").replace(/^@/, "")) === !minus,
      ),
  );
}

/** The one thing that lies at an address, fetched from its own server when this one has never heard of it. */
function resolve(ask: Ask, address: string) {
  const { world, server, viewer, input } = ask;
  const mayFetch = input.flag("resolve") === true;
  const post = [...world.posts.values()].find(
    (each) => each.uri === address || (!each.boostOf && world.getPostUrl(each) === address),
  );
  // Without the resolve flag only a post this server already knows is given. Learning it comes
  // before showing it, so that the server knows the post by the time it is rendered.
  if (post && world.canSee(viewer, post) && (mayFetch || server.knows(post.uri))) {
    world.learn(server, post);
    return { statuses: [showStatus(ask, post)] };
  }
  const [collection] = findCollections(world, [address]);
  return collection && mayFetch ? { collections: [showCollection(ask, collection)] } : {};
}

function search(ask: Ask) {
  const { input, world, server, viewer } = ask;
  const query = (input.text("q") ?? "").trim();
  const type = input.text("type");
  const limit = Math.min(input.number("limit") ?? 20, 40);
  const offset = input.number("offset") ?? 0;
  if (!viewer && (input.flag("resolve") || offset > 0)) {
    throw new ApiError(
      401,
      "Search queries that resolve remote resources are not supported without authentication",
    );
  }
  const none = { accounts: [], statuses: [], hashtags: [], ...(!server.kind.isOlder && { collections: [] }) };
  const found = /^https?:\/\//.test(query) ? resolve(ask, query) : {};
  // An address that leads to nothing falls through to the ordinary search below.
  if (Object.keys(found).length > 0) return { ...none, ...found };
  // The list is a function so that a section ruled out by `type` is never computed. With offset 20
  // and limit 20, items 20 to 39 are kept.
  const part = <Item>(name: string, list: () => Item[]) =>
    type && type !== name ? [] : list().slice(offset, offset + limit);
  const wanted = query.replace(/^#/, "").toLowerCase();
  const findTags = () => {
    const names = [...world.posts.values()].flatMap((post) => post.tags.map((tag) => tag.toLowerCase()));
    return wanted ? [...new Set(names)].filter((name) => name.includes(wanted)) : [];
  };
  return {
    ...none,
    accounts: part("accounts", () => searchPeople(ask, query)).map((each) =>
      showAccount(world, server, each),
    ),
    statuses: part("statuses", () => searchPosts(ask, query))
      .filter(({ isDeleted }) => !isDeleted)
      .map((post) => showStatus(ask, post)),
    hashtags: part("hashtags", findTags).map((tag) => showTag(ask, tag)),
  };
}

export const searchRoutes: ApiRoutes = { "GET /api/v2/search": search };
